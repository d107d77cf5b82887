#!/bin/sh
# Makes the app's sounds anew, in public/static. Needs Debian's sox, lame and espeak-ng.
set -eu
out="$(dirname "$0")/../public/static"
work="$(mktemp -d)"
trap 'rm -r "$work"' EXIT

tone() { # name, then what sox synthesises
  name=$1
  shift
  sox -n -r 32000 -c 1 "$work/$name.wav" "$@"
}
save() { lame --quiet -m m -b "${2:-48}" "$work/$1.wav" "$out/$1.mp3"; }
join() { # name, its parts
  name=$1
  shift
  sox "$@" "$work/$name.wav"
}
part() { echo "$work/$1.wav"; }

tone pause trim 0 0.5
tone rest trim 0 2
tone long synth 1 sine 425 fade 0.02 1 0.02 gain -9
tone short synth 0.5 sine 425 fade 0.02 0.5 0.02 gain -9
join dialTone "$(part long)" "$(part rest)" "$(part rest)"
join busy "$(part short)" "$(part pause)" "$(part short)" "$(part pause)" "$(part short)" "$(part pause)"

# A soft bell: each note fades away, with its octave above it.
note() { tone "$1" synth "$3" sine "$2" synth "$3" sine mix "$(($2 * 2))" fade l 0.01 "$3" "$4" gain -8; }
note c 523 0.35 0.3
note e 659 0.35 0.3
note g 784 0.9 0.8
join ring "$(part c)" "$(part e)" "$(part g)" "$(part c)" "$(part e)" "$(part g)" "$(part rest)"
join testRing "$(part c)" "$(part e)" "$(part g)" "$(part pause)"
join hangUp "$(part e)" "$(part c)"
join messageIn "$(part c)" "$(part e)"

tone low synth 0.33 sine 950 fade 0.01 0.33 0.01 gain -10
tone middle synth 0.33 sine 1400 fade 0.01 0.33 0.01 gain -10
tone high synth 0.33 sine 1800 fade 0.01 0.33 0.01 gain -10
join notAvailable "$(part low)" "$(part middle)" "$(part high)"

tone shutter synth 0.03 whitenoise fade l 0 0.03 0.028 gain -8
tone gap trim 0 0.05
join photoClick "$(part shutter)" "$(part gap)" "$(part shutter)"

for name in dialTone busy ring testRing hangUp messageIn notAvailable photoClick; do save "$name"; done

held() { # language, text
  espeak-ng -v "$1" -s 140 -w "$work/said.wav" "$2"
  sox "$work/said.wav" -r 32000 -c 1 "$work/voice.wav" gain -n -6
  join "holdSound_$1" "$(part voice)" "$(part pause)" "$(part c)" "$(part e)" "$(part g)" "$(part rest)" "$(part rest)"
  save "holdSound_$1" 32
}
held en 'The call is on hold. Please wait a moment.'
held de 'Das Gespräch wird gehalten. Bitte warten Sie einen Moment.'
held fr 'Votre appel est en attente. Merci de patienter un instant.'
held es 'La llamada está en espera. Espere un momento, por favor.'
held ru 'Звонок на удержании. Пожалуйста, подождите.'
