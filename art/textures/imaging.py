"""Small picture kit for the texture scripts: files, colour spaces, noise that tiles."""
import numpy as np
from PIL import Image, ImageFile

ImageFile.MAXBLOCK = 1 << 24  # a noisy JPEG is larger than the library expects


def write_picture(path, picture, quality=90, whole_colours=False):
    """picture: height x width (grey) or height x width x 3 or 4, reals 0..1. The path's ending says how it is packed.
    whole_colours: where each channel is a number of its own, a JPEG may not halve any of them."""
    data = np.clip(np.rint(np.asarray(picture, np.float32) * 255.0), 0, 255).astype(np.uint8)
    more = dict(quality=quality, subsampling=0 if whole_colours else 2) if path.endswith('.jpg') else {}
    Image.fromarray(data).save(path, optimize=True, **more)


def to_linear(srgb):
    srgb = np.asarray(srgb, np.float32)
    return np.where(srgb <= 0.04045, srgb / 12.92, ((srgb + 0.055) / 1.055) ** 2.4)


def to_srgb(linear):
    linear = np.maximum(np.asarray(linear, np.float32), 0.0)
    return np.where(linear <= 0.0031308, linear * 12.92, 1.055 * linear ** (1 / 2.4) - 0.055)


def hex_linear(text):
    return to_linear([int(text[i:i + 2], 16) / 255 for i in (1, 3, 5)])


def frequencies(size):
    fy = np.fft.fftfreq(size)[:, None] * size
    fx = np.fft.rfftfreq(size)[None, :] * size
    return fx, fy


def tiling_noise(size, seed, low, high, slope=0.0, stretch=(1.0, 1.0)):
    """Noise with waves of `low` to `high` cycles a tile, mean 0, deviation 1.
    slope: how fast long waves gain on short ones; stretch > 1 draws it out along x or y."""
    rng = np.random.default_rng(seed)
    fx, fy = frequencies(size)
    f = np.hypot(fx * stretch[0], fy * stretch[1])
    band = np.exp(-(low / np.maximum(f, 1e-6)) ** 4) * np.exp(-(f / high) ** 4)
    band = band * np.maximum(f, 1.0) ** -slope
    band[0, 0] = 0
    noise = np.fft.irfft2(np.fft.rfft2(rng.standard_normal((size, size))) * band, (size, size))
    return ((noise - noise.mean()) / noise.std()).astype(np.float32)


def tiling_blur(picture, radius):
    """Gaussian blur (deviation in pixels) that wraps round the edges."""
    picture = np.asarray(picture, np.float32)
    if picture.ndim == 3:
        return np.stack([tiling_blur(picture[..., i], radius) for i in range(picture.shape[2])], -1)
    size = picture.shape[0]
    fx, fy = frequencies(size)
    gain = np.exp(-2 * (np.pi * radius / size) ** 2 * (fx * fx + fy * fy))
    return np.fft.irfft2(np.fft.rfft2(picture) * gain, picture.shape).astype(np.float32)


def halve(picture):
    """Of means over 2 x 2 pixels: give it linear light."""
    return (picture[0::2, 0::2] + picture[1::2, 0::2] + picture[0::2, 1::2] + picture[1::2, 1::2]) / 4


def halve_sharply(picture):
    """As halve, for what is shown larger than it is: edges stay as crisp as half the pixels can have them."""
    size = picture.shape[1] // 2, picture.shape[0] // 2
    channels = [Image.fromarray(np.ascontiguousarray(picture[..., i], np.float32)).resize(size, Image.LANCZOS)
                for i in range(picture.shape[2])]
    return np.clip(np.stack([np.asarray(c) for c in channels], -1), 0, None)


def even_out(linear, mean, radius, amount=1.0):
    """Removes patches wider than `radius` pixels and sets the mean colour."""
    grey = linear.mean(-1)
    slow = tiling_blur(grey, radius)
    linear = linear * (1 + amount * (grey.mean() / slow - 1))[..., None]
    return linear * (np.asarray(mean) / linear.mean((0, 1)))


def smooth(edge0, edge1, x):
    t = np.clip((x - edge0) / (edge1 - edge0), 0, 1)
    return t * t * (3 - 2 * t)
