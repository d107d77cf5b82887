#!/usr/bin/python3
"""Writes e2e/images anew: small DICOM images in each way of packing pixels, for the tests of the viewer.

Needs Debian's python3-pydicom, python3-numpy, dcmtk, libgdcm-tools, libopenjp2-tools and openjph-tools. Pixel (x, y) is stored as
64 x + 32 y in grey images and as (8 x, 8 y, 255 - 8 x) in coloured ones.
"""
import os
import subprocess
import sys
import tempfile

import numpy as np
from pydicom import dcmread
from pydicom.dataset import Dataset, FileDataset, FileMetaDataset
from pydicom.encaps import encapsulate, generate_pixel_data_frame
from pydicom.uid import ExplicitVRLittleEndian, JPEG2000Lossless, MPEG2MPML

OUT = os.path.join(os.path.dirname(__file__), '../e2e/images')
SIZE = 32
y, x = np.mgrid[0:SIZE, 0:SIZE]
GREY = (64 * x + 32 * y).astype('<u2')
COLOUR = np.stack([8 * x, 8 * y, 255 - 8 * x], -1).astype('u1')


def make(pixels: np.ndarray, photometric: str, bits: int, **elements) -> FileDataset:
    meta = FileMetaDataset()
    meta.MediaStorageSOPClassUID = '1.2.840.10008.5.1.4.1.1.7'
    meta.MediaStorageSOPInstanceUID = '1.2.3.4'
    meta.TransferSyntaxUID = ExplicitVRLittleEndian
    image = FileDataset(None, {}, file_meta=meta, preamble=b'\0' * 128)
    image.is_little_endian, image.is_implicit_VR = True, False
    image.SOPClassUID, image.SOPInstanceUID = meta.MediaStorageSOPClassUID, meta.MediaStorageSOPInstanceUID
    image.StudyInstanceUID, image.SeriesInstanceUID, image.InstanceNumber = '1.2', '1.2.3', 1
    image.Modality = 'OT'
    image.SamplesPerPixel = 3 if bits == 8 and pixels.shape[-1] == 3 or photometric == 'RGB' else 1
    image.PhotometricInterpretation = photometric
    image.Rows = image.Columns = SIZE
    image.BitsAllocated = pixels.itemsize * 8
    image.BitsStored, image.HighBit = bits, bits - 1
    image.PixelRepresentation = int(pixels.dtype.kind == 'i')
    for name, value in elements.items():
        setattr(image, name, value)
    image.PixelData = pixels.tobytes()
    image['PixelData'].VR = 'OW' if pixels.itemsize > 1 else 'OB'
    return image


def save(image: Dataset, name: str) -> str:
    path = f'{OUT}/{name}.dcm'
    image.save_as(path, write_like_original=False)
    return path


def convert(source: str, name: str, *command: str) -> None:
    subprocess.run([*command, source, f'{OUT}/{name}.dcm'], check=True, stderr=subprocess.DEVNULL)


os.makedirs(OUT, exist_ok=True)
scaled = {'RescaleSlope': 2, 'RescaleIntercept': -1000}
explicit = save(make(GREY, 'MONOCHROME2', 12, **scaled), 'explicit')
for name, *command in (
    ('implicit', 'dcmconv', '+ti'),
    ('deflated', 'dcmconv', '+td'),
    ('big-endian', 'dcmconv', '+tb'),
    ('rle', 'dcmcrle'),
    ('jpeg-extended', 'dcmcjpeg', '+ee', '+q', '100'),
    ('jpeg-lossless', 'dcmcjpeg', '+el'),
    ('jpeg-lossless-first', 'dcmcjpeg', '+e1'),
    ('jpeg-ls', 'dcmcjpls', '+el'),
    ('jpeg-ls-near', 'dcmcjpls', '+en', '+md', '2'),
    ('jpeg-2000', 'gdcmconv', '--j2k', '--lossless'),
    ('jpeg-2000-lossy', 'gdcmconv', '--j2k', '--lossy', '-r', '4'),
):
    convert(explicit, name, *command)

with tempfile.TemporaryDirectory() as folder:
    grey, packed = f'{folder}/image.pgm', f'{folder}/image.j2c'
    with open(grey, 'wb') as file:
        file.write(f'P5 {SIZE} {SIZE} 4095\n'.encode() + GREY.astype('>u2').tobytes())
    command = ['ojph_compress', '-i', grey, '-o', packed, '-reversible', 'true']
    subprocess.run(command, check=True, stdout=subprocess.DEVNULL)
    image = make(GREY, 'MONOCHROME2', 12, **scaled)
    with open(packed, 'rb') as file:
        image.PixelData = encapsulate([file.read()])
image['PixelData'].VR = 'OB'
image.file_meta.TransferSyntaxUID = MPEG2MPML  # pydicom doesn't know the right one, which is as long
with open(save(image, 'high-throughput'), 'r+b') as file:
    content = file.read().replace(MPEG2MPML.encode(), b'1.2.840.10008.1.2.4.201')
    file.seek(0)
    file.write(content)

save(make((GREY.astype('<i2') - 1024), 'MONOCHROME2', 16), 'signed')
signed_bytes = save(make(((GREY >> 4).astype('i1') - 100), 'MONOCHROME2', 8), 'signed-bytes')
convert(signed_bytes, 'jpeg-2000-signed-bytes', 'gdcmconv', '--j2k')
convert(signed_bytes, 'jpeg-lossless-signed-bytes', 'dcmcjpeg', '+e1')


def pack_as(kind: str, pixels: np.ndarray, name: str) -> None:
    """The same 12 bits, packed with a sign ('s') or without ('u'), whatever the file says."""
    bits = pixels.astype('i4') & 0xFFF
    stored = np.where((kind == 's') & (bits > 0x7FF), bits - 0x1000, bits)
    with tempfile.TemporaryDirectory() as folder:
        source, packed = f'{folder}/image.raw', f'{folder}/image.j2k'
        stored.astype('>i2').tofile(source)
        command = ['opj_compress', '-i', source, '-o', packed, '-F', f'{SIZE},{SIZE},1,12,{kind}']
        subprocess.run(command, check=True, stdout=subprocess.DEVNULL)
        image = make(pixels, 'MONOCHROME2', 12)
        with open(packed, 'rb') as file:
            image.PixelData = encapsulate([file.read()])
    image['PixelData'].VR = 'OB'
    image.file_meta.TransferSyntaxUID = JPEG2000Lossless
    save(image, name)


pack_as('u', GREY.astype('<i2') - 1024, 'jpeg-2000-sign-lost')
pack_as('s', GREY, 'jpeg-2000-sign-added')
image = make((GREY >> 4).astype('u1'), 'MONOCHROME2', 8)
image['PixelData'].VR = 'OW'
with tempfile.TemporaryDirectory() as folder:
    image.save_as(f'{folder}/bytes.dcm', write_like_original=False)
    convert(f'{folder}/bytes.dcm', 'big-endian-bytes', 'dcmconv', '+tb')
save(make(GREY << 4, 'MONOCHROME2', 12, HighBit=15), 'high-bits')
save(make(GREY | 0x5000, 'MONOCHROME2', 12), 'stray-bits')
save(make(GREY, 'MONOCHROME2', 12, RescaleSlope=-2, RescaleIntercept=100), 'falling')
save(make(GREY, 'MONOCHROME2', 12, WindowCenter=1000, WindowWidth=1001, VOILUTFunction='LINEAR'), 'window')


def group(sequence: str, **elements) -> Dataset:
    item, outer = Dataset(), Dataset()
    for name, value in elements.items():
        setattr(item, name, value)
    setattr(outer, sequence, [item])
    return outer


def describe_frame(slope: int) -> Dataset:
    frame = group('PixelValueTransformationSequence', RescaleSlope=slope, RescaleIntercept=-1000)
    frame.update(group('FrameVOILUTSequence', WindowCenter=0, WindowWidth=2001))
    return frame


frames = {'NumberOfFrames': 2, 'PerFrameFunctionalGroupsSequence': [describe_frame(2), describe_frame(3)]}
save(make(np.stack([GREY, GREY]), 'MONOCHROME2', 12, **frames), 'frame-groups')
save(make(GREY, 'MONOCHROME1', 12), 'inverted')
save(make(np.stack([GREY, GREY + 100, GREY + 200]), 'MONOCHROME2', 12, NumberOfFrames=3), 'frames')
rgb = save(make(COLOUR, 'RGB', 8, PlanarConfiguration=0), 'rgb')
save(make(np.moveaxis(COLOUR, -1, 0).copy(), 'RGB', 8, PlanarConfiguration=1), 'rgb-planes')
red, green, blue = np.moveaxis(COLOUR.astype(float), -1, 0)
light = 0.299 * red + 0.587 * green + 0.114 * blue
shared = np.stack([light[:, ::2], light[:, 1::2], 128 + (blue - light)[:, ::2] / 1.772, 128 + (red - light)[:, ::2] / 1.402], -1)
pairs = shared.round().clip(0, 255).astype('u1')
save(make(pairs, 'YBR_FULL_422', 8, SamplesPerPixel=3, PlanarConfiguration=0), 'shared-colours')
convert(rgb, 'jpeg-baseline', 'dcmcjpeg', '+eb', '+q', '100', '+s4')
convert(rgb, 'jpeg-baseline-422', 'dcmcjpeg', '+eb', '+q', '100', '+s2')
convert(rgb, 'jpeg-extended-422', 'dcmcjpeg', '+ee', '+q', '100', '+s2')
convert(rgb, 'jpeg-ls-planes', 'dcmcjpls', '+el', '+in')
convert(rgb, 'jpeg-2000-colours', 'gdcmconv', '--j2k')
image = dcmread(f'{OUT}/jpeg-2000-colours.dcm')
image.PlanarConfiguration = 1  # as before it was packed
save(image, 'jpeg-2000-colours')

convert(rgb, 'jpeg-unmarked', 'dcmcjpeg', '+eb', '+q', '100', '+cr')
image = dcmread(f'{OUT}/jpeg-unmarked.dcm')
photo = next(generate_pixel_data_frame(image.PixelData))
mark = photo.index(b'\xff\xee')
photo = photo[:mark] + photo[mark + 16:]
for named, numbered in ((b'R\x11\0G\x11\0B\x11\0', b'\1\x11\0\2\x11\0\3\x11\0'), (b'R\0G\0B\0', b'\1\0\2\0\3\0')):
    photo = photo.replace(named, numbered)
image.PixelData = encapsulate([photo])
save(image, 'jpeg-unmarked')

for bits in (8, 16):
    steps = np.arange(256)
    tables = {}
    for colour, values in (('Red', steps), ('Green', 255 - steps), ('Blue', steps // 2)):
        tables[f'{colour}PaletteColorLookupTableDescriptor'] = [256, 0, bits]
        table = values.astype('u1') if bits == 8 else (values * 257).astype('<u2')
        tables[f'{colour}PaletteColorLookupTableData'] = table.tobytes()
    save(make((8 * x).astype('u1'), 'PALETTE COLOR', 8, **tables), f'palette-{bits}')

parts = {}
for colour, values in (('Red', [0, 1, 0, 1, 255, 0]), ('Green', [0, 1, 65535, 1, 255, 0]), ('Blue', [0, 256, *(steps // 2 * 257)])):
    parts[f'{colour}PaletteColorLookupTableDescriptor'] = [256, 0, 16]
    parts[f'Segmented{colour}PaletteColorLookupTableData'] = np.array(values, '<u2').tobytes()
save(make((8 * x).astype('u1'), 'PALETTE COLOR', 8, **parts), 'palette-parts')
