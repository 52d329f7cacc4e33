"""Small picture kit for the texture scripts: PNG files, colour spaces, noise that tiles."""
import numpy as np
from PIL import Image


def write_png(path, picture, colours=None):
    """picture: height x width (grey) or height x width x 3 or 4, reals 0..1. `colours`: size of a palette, for
    noisy pictures that would pack badly."""
    data = np.clip(np.rint(np.asarray(picture, np.float32) * 255.0), 0, 255).astype(np.uint8)
    image = Image.fromarray(data)
    if colours:
        image = image.quantize(colours, Image.Quantize.MEDIANCUT, kmeans=2, dither=Image.Dither.FLOYDSTEINBERG)
    image.save(path, optimize=True)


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
    return (picture[0::2, 0::2] + picture[1::2, 0::2] + picture[0::2, 1::2] + picture[1::2, 1::2]) / 4


def even_out(linear, mean, radius, amount=1.0):
    """Removes patches wider than `radius` pixels and sets the mean colour."""
    grey = linear.mean(-1)
    slow = tiling_blur(grey, radius)
    linear = linear * (1 + amount * (grey.mean() / slow - 1))[..., None]
    return linear * (np.asarray(mean) / linear.mean((0, 1)))


def smooth(edge0, edge1, x):
    t = np.clip((x - edge0) / (edge1 - edge0), 0, 1)
    return t * t * (3 - 2 * t)
