#!/usr/bin/python3
"""Writes src/imaging/files/dicom-tag-map.ts from the dictionary of Debian's python3-pydicom."""
from pathlib import Path
from pydicom._dicom_dict import DicomDictionary, RepeatersDictionary

COMMANDS_AND_FRAGMENTS = (0x0000, 0x0006, 0x0016, 0x0034)
NEVER_SHOWN = ('OV', 'SV', 'UV')
# The dictionary writes the micro sign as a letter.
MICRO = {'00188150': 'Exposure Time in µS', '00188151': 'X-Ray Tube Current in µA', '00181153': 'Exposure in µAs'}


def line(key, entry):
    vr, _, name = entry[:3]
    vr = '' if vr == 'NONE' or name == 'Retired-blank' else vr
    name = '' if name == 'Retired-blank' else MICRO.get(key, name)
    return f'{key}|{vr}|{name}'


elements = {f'{tag:08x}': entry for tag, entry in DicomDictionary.items()
            if tag >> 16 not in COMMANDS_AND_FRAGMENTS and entry[0] not in NEVER_SHOWN}
rows = sorted(line(key, entry) for key, entry in {**elements, **RepeatersDictionary}.items())
assert not any('`' in row or '\\' in row for row in rows)
target = Path(__file__).parent.parent / 'src/imaging/files/dicom-tag-map.ts'
head, _, rest = target.read_text().partition('String.raw`\n')
target.write_text(head + 'String.raw`\n' + '\n'.join(rows) + '\n`' + rest.partition('`')[2])
