"""The umpire's calls."""
from concurrent.futures import ProcessPoolExecutor as Pool

import numpy as np
from scipy import ndimage, signal

import dsp
from dsp import SR, band, db
from speech import Flat, sounds, spell

HOP = 0.005                      # seconds between analysis frames
FFT = 2048                       # at 44.1 kHz; the flat voice at half the rate uses half
BINS = FFT // 2 + 1
FREQ = np.arange(BINS) * SR / FFT
STOPS = {"p", "t", "kh", "ph"}    # their breath, where it has a mark of its own, is an h
VOWELS = {"a", "@", "o", "u", "u-", "i", "e", "E", "y", "u-j", "W", "Y", "O", "V", "I"}
LISTEN = None                    # one flat voice a process


def flat():
    global LISTEN
    if LISTEN is None:
        LISTEN = Flat(pitch=99, rate=165)
    return LISTEN


def beat_of(x, sr):
    """The one pitch of the flat voice."""
    n, best = 2048, []
    for i in range(0, len(x) - n, n // 2):
        s = x[i:i + n] * np.hanning(n)
        r = np.correlate(s, s, "full")[n - 1:]
        k = 80 + np.argmax(r[80:330])
        if r[0] > 1e-3 and r[k] > .3 * r[0]:
            best.append(sr / k)
    return float(np.median(best))


def mouth(x, sr, f0):
    """Spectral envelope (power) every HOP seconds and how voiced each frame is."""
    n = FFT // 2
    w = int(3 * sr / f0) | 1
    win = np.hanning(w + 2)[1:-1]
    win /= np.sqrt(np.sum(win ** 2))
    frames = int(len(x) / sr / HOP) + 1
    pad = np.pad(x, (w, w + n))
    low = np.pad(band22(x, sr), (w, w + n))
    lag = int(round(sr / f0))
    env, voiced = np.zeros((frames, BINS)), np.zeros(frames)
    df = sr / n
    q = np.arange(n // 2 + 1) / sr
    lifter = np.sinc(f0 * q) * (1.18 - .18 * np.cos(2 * np.pi * q * f0))
    for i in range(frames):
        a = int(i * HOP * sr) + w - w // 2
        p = np.abs(np.fft.rfft(pad[a:a + w] * win, n)) ** 2 + 1e-10
        both = np.concatenate([p[:0:-1], p, p[-2::-1]])
        c = np.cumsum(both)
        k = f0 / df / 3
        pos = np.arange(len(p)) + len(p) - 1
        grid = np.arange(len(both))
        p = (np.interp(pos + k, grid, c) - np.interp(pos - k, grid, c)) / (2 * k)
        cep = np.fft.irfft(np.log(p))
        cep[:len(q)] *= lifter
        cep[len(q):] *= lifter[-2:0:-1]
        env[i, :len(p)] = np.fft.rfft(cep).real
        s = low[a - lag // 2:a - lag // 2 + w]
        t = low[a - lag // 2 + lag:a - lag // 2 + lag + w]
        voiced[i] = np.sum(s * t) / (np.sqrt(np.sum(s * s) * np.sum(t * t)) + 1e-4)
    # Above what the flat voice holds, go on falling gently.
    top = np.searchsorted(FREQ, 9500)
    edge = env[:, top - 12:top].mean(axis=1, keepdims=True)
    env[:, top:] = edge - 2.6 * np.log2(FREQ[top:] / 9500) - .15
    return env, ndimage.median_filter(voiced, 5)


def band22(x, sr):
    return signal.sosfilt(signal.butter(2, [70, 900], "bandpass", fs=sr, output="sos"), x)


def effort(env, voiced, much, size):
    """A raised voice: the jaw opens (first formant up), the treble grows."""
    factor = size * (1 + .18 * much * np.clip((1500 - FREQ) / 700, 0, 1))
    src = FREQ / factor
    out = np.stack([np.interp(src, FREQ, e) for e in env])
    wide = ndimage.gaussian_filter1d(out, 900 / (SR / FFT), axis=1, mode="nearest")
    out += .35 * np.clip(out - wide, -3, 3)                         # clearer resonances
    out = np.where(FREQ > 3600, np.logaddexp(out, wide - 1.2), out) # but no holes in the treble
    tilt = 1.7 * much * np.log2(np.clip(FREQ, 400, 4500) / 400) + 2.5 * much * np.exp(-((FREQ - 2900) / 900) ** 2)
    cords = np.clip((voiced - .45) / .25, 0, 1)[:, None]            # a raised voice hisses no louder
    return out + (tilt * cords - 3 * much * (1 - cords)) / 4.343


def least_phase(log_power):
    """Impulse responses that do no more than their spectra ask, one a row."""
    c = np.fft.irfft(log_power / 2, axis=1)
    c[:, 1:FFT // 2] *= 2
    c[:, FFT // 2 + 1:] = 0
    return np.exp(np.fft.rfft(c, axis=1))


def throat(env, voiced, f0, rng, rough=0.0, breath=1.0):
    """Sings the frames: env, voiced and f0 have one row every HOP seconds of the result."""
    n, lead = int(len(env) * HOP * SR), 600
    out = np.zeros(n + 2 * FFT)
    t = np.arange(n) / SR
    fine = np.interp(t / HOP, np.arange(len(f0)), f0)
    drift = signal.lfilter([1], [1, -.9997], rng.normal(0, 1, n))
    fine = fine * (1 + .007 * drift / (drift.std() + 1e-9))
    phase = np.cumsum(fine) / SR
    at = np.interp(np.arange(1, int(phase[-1])), phase, np.arange(n))
    period = SR / np.interp(at, np.arange(n), fine)
    at = at + rng.normal(0, .0022 + .010 * rough, len(at)) * period
    fr = np.clip(at / SR / HOP, 0, len(env) - 1.001)
    i, w = fr.astype(int), (fr % 1)[:, None]
    spec = env[i] * (1 - w) + env[i + 1] * w
    v = np.clip((np.interp(fr, np.arange(len(env)), voiced) - .45) / .25, 0, 1)
    level = np.clip(v, 1e-4, 1) * np.abs(1 + rng.normal(0, .03 + .07 * rough, len(at)))
    level[::2] *= 1 - .30 * rough                                   # every other pulse weaker: a rasp
    # Breath takes over from the cords towards the treble.
    share = 1 / (1 + np.exp(-(FREQ - 4600) / 900)) * .8 + .004 * breath
    h = least_phase(spec + np.log(1 - np.minimum(share, .95)))
    frac = at % 1
    h *= np.exp(-2j * np.pi * np.arange(BINS) * frac[:, None] / FFT) * (level * np.sqrt(period))[:, None]
    for a, y in zip(at.astype(int), np.fft.irfft(h, axis=1)):
        out[a:a + FFT] += y
    out = np.concatenate([np.zeros(lead), out])
    # Hiss: all of the voiceless sounds, the breathy share of the voiced ones.
    step, size = int(HOP * SR / 2), int(HOP * SR * 2)
    win = np.hanning(size + 1)[:size] / np.sqrt(1.5)
    noise = rng.normal(0, 1, n + size)
    beat = np.maximum(0, np.cos(2 * np.pi * phase)) ** 2 * 1.6 + .35
    for a in range(0, n - size, step):
        k = min(len(env) - 1, int((a + size / 2) / SR / HOP))
        vv = np.clip((voiced[k] - .45) / .25, 0, 1)
        part = (1 - vv) + vv * share
        seg = noise[a:a + size] * win * ((1 - vv) + vv * beat[a:a + size])
        y = np.roll(np.fft.irfft(np.fft.rfft(seg, FFT) * np.exp(env[k] / 2) * np.sqrt(part)), lead)
        out[a:a + FFT] += y
    return out[lead:n + lead]


def tones(syllables, last, mood, rng):
    """Accent phrase of Korean: low or high start by its first consonant, high second, falling
    middle, rise at the end; the last phrase closes the sentence. Semitones over the base."""
    n = len(syllables)
    first = 4.5 if syllables[0][0] in "ㅋㅌㅍㅊㄲㄸㅃㅉㅅㅆㅎ" else 0.5
    t = [first] + [5.0] * (n - 1) if n < 4 else [first, 5.0] + list(np.linspace(3.6, 2.0, n - 3)) + [4.5]
    if last:
        t[-1] = {"!": 6.5, ".": -2.5, "~": 5.0, ",": 4.0}[mood]
        if mood == "!" and n > 1:
            t[-2] = max(t[-2], 5.0)
    return 1.3 * np.array(t[:n]) + rng.normal(0, .35, n)


def phrase(text, mood, rng, base, pace, much, size, rough, weights=None):
    """One breath: hangul with spaces between accent phrases. Weights, if given, set the
    length of each syllable's vowel."""
    groups = [sounds(g) for g in text.split()]
    joined = sounds(text.replace(" ", ""))
    x, marks = flat().say(spell(joined))
    sr = LISTEN.rate
    f = beat_of(x, sr)
    env, voiced = mouth(x, sr, f)
    end = next((t for t, p in marks[::-1] if not p.startswith("_")), 0)
    marks = [(t, p) for t, p in marks if not p.startswith("_")]
    stop = len(x) / sr
    loud = np.nonzero(np.abs(x) > .01)[0]
    stop = min(stop, loud[-1] / sr + .01)
    starts = [t for t, _ in marks] + [stop]
    # New lengths: consonants keep their time, vowels carry the rhythm.
    vowel = [p in VOWELS for _, p in marks]
    count, lengths, owner = 0, [], []
    total = sum(vowel)
    ends = np.cumsum([len(g) for g in groups]) - 1
    for k, (a, b) in enumerate(zip(starts, starts[1:])):
        k_syl = min(count, total - 1)
        owner.append(k_syl)
        d = (b - a) * (pace if vowel[k] else pace ** .55)
        if vowel[k]:
            d = min(d, .16)
            if weights:
                d = .12 * weights[k_syl]
            elif k_syl == total - 1:
                d *= {"!": 1.45, ".": 1.25, "~": 1.9, ",": 1.2}[mood]
            elif k_syl in ends:
                d *= 1.12
            count += 1
        elif weights:                                               # a shout gives consonants their time
            d = (b - a) * (1.1 if marks[k][1] == "s" else .66)
        lengths.append(max(.02, d * rng.normal(1, .05)))
    out_t = np.concatenate([[0], np.cumsum(lengths)])
    m = int(out_t[-1] / HOP) + 4
    src = np.interp(np.arange(m) * HOP, out_t, starts) / HOP
    i = np.clip(src, 0, len(env) - 1.001)
    a, w = i.astype(int), (i % 1)
    env = env[a] * (1 - w[:, None]) + env[a + 1] * w[:, None]
    voiced = np.interp(i, np.arange(len(voiced)), voiced)
    if weights:
        env = env + releases(marks, out_t, m)[:, None]
    # Melody: every syllable pulls the pitch towards its own height.
    want, at = [], 0
    for g, syl in enumerate(groups):
        want += list(tones(syl, g == len(groups) - 1, mood, rng) - .9 * g)
    owner = np.array(owner + [owner[-1]])
    goal = np.array(want)[np.minimum(owner[np.searchsorted(out_t, np.arange(m) * HOP, "right").clip(1) - 1],
                                     len(want) - 1)]
    if weights:                                                     # a call: up, hold, let fall
        goal = np.interp(np.arange(m) * HOP / out_t[-1], [0, .28, .65, 1], [2, 8, 7, -1])
    elif mood == "!":                                                 # the last vowel lets go
        tail = np.clip((np.arange(m) * HOP - (out_t[-1] - .11)) / .11, 0, 1)
        goal = goal - 9 * tail
    r = np.exp(-HOP * 34)
    st = signal.lfilter([(1 - r) ** 2], [1, -2 * r, r * r], goal - goal[0]) + goal[0]
    f0 = base * 2 ** (st / 12)
    fade = np.minimum(1, (m - np.arange(m)) / 9)
    env = effort(env, voiced, much, size) + 2 * np.log(fade + 1e-3)[:, None]
    return throat(env, voiced, f0, rng, rough)


def releases(marks, starts, frames):
    """Log power over a phrase: silence while the mouth is shut for a stop, a burst as it opens."""
    out, t = np.zeros(frames), np.arange(frames) * HOP
    for (_, p), a, b in zip(marks, starts, starts[1:]):
        if p in STOPS:
            out[(t >= a) & (t < b - .022)] = -4
            out[(t >= b - .017) & (t < b + .004)] = 2.2
    return ndimage.gaussian_filter1d(out, .6)


def trim(x, lead=.004, tail=.03):
    k = np.nonzero(np.abs(x) > .015 * np.max(np.abs(x)))[0]
    x = x[max(0, k[0] - int(lead * SR)):k[-1] + int(tail * SR)].copy()
    x[:100] *= np.linspace(0, 1, 100)
    x[-800:] *= np.linspace(1, 0, 800)
    return x


def call(job):
    """An umpire's shout over the field."""
    name, text, base, weights = job
    rng = np.random.default_rng(len(text) + 40)
    x = trim(phrase(text, "!", rng, base, .48, 1.3, 1.02, .35, weights), .002, .02)
    # A shout has little of its own pitch in it and much of the open jaw.
    x = band(x, 170, None, 2)
    x = x - .75 * band(x, None, 420, 1)
    x = dsp.compress(x / np.sqrt(np.mean(x ** 2)) * .12, -20, 3.5, .002, .06)
    x = np.tanh(x * db(-12 - dsp.loudness(x)[0]))
    x = np.concatenate([x, np.zeros(int(.11 * SR))])
    wet = np.convolve(x, dsp.room(rng, .5, 3500, .022))[:len(x)]
    x = x + .09 * wet
    x[-3000:] *= np.linspace(1, 0, 3000) ** 2
    x = x[max(0, np.argmax(np.abs(x) > .12 * np.max(np.abs(x))) - 100):].copy()     # heard at once
    x[:60] *= np.linspace(0, 1, 60)
    return name, dsp.peak_norm(x, -1)


CALLS = [("ball", "볼", 205, [1.9]), ("strike", "스트라이크", 215, [.22, .20, 1.4, .5, .28]),
         ("out", "아웃", 215, [1.9, .7]), ("safe", "세이프", 215, [1.7, .9, .35])]


def make(out):
    with Pool(2) as pool:
        for name, x in pool.map(call, CALLS):
            dsp.write_wav(f"{out}/assets/audio/umpire/{name}.wav", x)
