// Holds the pictures that two folders have in common beside each other and leaves those that differ, in pairs, the
// most changed first: picture_pairs OLD NEW PAIRS. Any pixel counts. The pairs are cut to what differs, with something
// around it: old ones on the left, or above where that shows more. Ends with 1 where anything differs.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <set>
#include <thread>
#include <tuple>

#include "engine/core/text.h"
#include "engine/visual/texture.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

constexpr int BLOCK = 16;           // pixels; what an eye takes in at once
constexpr int SEEN = 8;             // of 255: a block whose mean moves by more looks different
// A tiny difference is shown with at least this much around it, or with the whole picture where
// that is smaller.
constexpr IVec2 LEAST{480, 270};    // pixels of a picture that a pair shows
constexpr int AROUND = 32, GAP = 8;

struct Difference {
    std::string name;
    int blocks = 0;                 // that look different
    double pixels = 0;              // share of all that differ at all
    int most = 0;                   // of 255, in one pixel
    // The far corner lies one past the last pixel: a single change at (5, 7) gives from (5, 7) and
    // to (6, 8), so their difference is the size.
    IVec2 from{0}, to{0};           // what differs lies in here
    std::string fault;              // why they can't be compared
};

// Names are relative to the folder and use forward slashes, so the same picture has the same name
// in both. The set also keeps them sorted, which the intersection in main needs.
std::set<std::string> pictures_in(const fs::path& folder) {
    std::set<std::string> found;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == ".png") found.insert(fs::relative(entry.path(), folder).generic_string());
    }
    return found;
}

// Measures twice: single pixels, where any step counts, and the mean of whole blocks, which tells
// what can be seen. Pictures of unequal size get a fault and nothing else.
void compare(const Image& old, const Image& now, Difference& found) {
    if (old.width != now.width || old.height != now.height) {
        found.fault = format("was %d x %d, is %d x %d", old.width, old.height, now.width, now.height);
        return;
    }
    // Starts at the far corner, as the other end starts at zero, so that the first differing pixel
    // sets both. With none the box stays inside out, and the caller returns before using it.
    found.from = {old.width, old.height};
    int64_t pixels = 0;
    for (int top = 0; top < old.height; top += BLOCK) {
        for (int left = 0; left < old.width; left += BLOCK) {
            const int bottom = std::min(top + BLOCK, old.height), right = std::min(left + BLOCK, old.width);
            // The steps are summed with their signs, so noise that goes up here and down there
            // cancels out within a block.
            int moved[3] = {};
            for (int y = top; y < bottom; ++y) {
                for (int x = left; x < right; ++x) {
                    const size_t at = (size_t(y) * size_t(old.width) + size_t(x)) * 4;
                    int most = 0;
                    for (size_t k = 0; k < 4; ++k) {
                        const int step = now.pixels[at + k] - old.pixels[at + k];
                        // The fourth channel counts for a pixel's difference but not for the look
                        // of the block.
                        if (k < 3) moved[k] += step;
                        most = std::max(most, std::abs(step));
                    }
                    if (most == 0) continue;
                    ++pixels;
                    found.most = std::max(found.most, most);
                    found.from = glm::min(found.from, IVec2(x, y));
                    found.to = glm::max(found.to, IVec2(x + 1, y + 1));
                }
            }
            // Blocks at the right and lower edges can be smaller, so the limit goes by their real
            // area.
            const int area = (bottom - top) * (right - left);
            // A full block has 256 pixels and a limit of 2048. One pixel that moves by 255 stays
            // below it, while a step of 9 everywhere makes 2304 and counts; a block adds one at
            // most, however many channels moved.
            found.blocks += std::ranges::any_of(moved, [&](int sum) { return std::abs(sum) > SEEN * area; });
        }
    }
    found.pixels = double(pixels) / double(old.width) / double(old.height);
}

// Copies row by row, four bytes a pixel. Nothing is checked here: the caller must see that the
// rectangle fits into both pictures.
void copy(const Image& from, IVec2 corner, IVec2 size, Image& to, IVec2 place) {
    for (int y = 0; y < size.y; ++y) {
        std::copy_n(&from.pixels[4 * (size_t(corner.y + y) * size_t(from.width) + size_t(corner.x))], 4 * size.x,
                    &to.pixels[4 * (size_t(place.y + y) * size_t(to.width) + size_t(place.x))]);
    }
}

Image pair_of(const Image& old, const Image& now, const Difference& found) {
    // With a fault this stays as it is, and both pictures are shown whole, each in its own size.
    IVec2 from{0}, sizes[] = {{old.width, old.height}, {now.width, now.height}};
    if (found.fault.empty()) {
        // A change of 100 x 50 grows to 164 x 114 with the margin and then to 480 x 270, but never
        // beyond the picture, so the clamp below has a valid range.
        const IVec2 whole = sizes[0], size = glm::min(glm::max(found.to - found.from + 2 * AROUND, LEAST), whole);
        // Centres the cut on the change and pushes it back inside: a change from (0, 0) to (100,
        // 50) would start at x = -190 and starts at 0 instead.
        from = glm::clamp((found.from + found.to - size) / 2, IVec2(0), whole - size);
        sizes[0] = sizes[1] = size;
    }
    const IVec2 larger = glm::max(sizes[0], sizes[1]);
    // Wide cuts go one above the other and the rest side by side: two of 480 x 270 put the second
    // at (0, 278) and make a pair of 480 x 548.
    const IVec2 next = larger.x > larger.y ? IVec2(0, sizes[0].y + GAP) : IVec2(sizes[0].x + GAP, 0);
    const IVec2 all = glm::max(sizes[0], next + sizes[1]);
    // The ground colour stays visible in the gap and wherever one picture is smaller than the
    // other.
    Image pair(all.x, all.y, Color(1, 0, 1));
    copy(old, from, sizes[0], pair, {0, 0});
    copy(now, from, sizes[1], pair, next);
    return pair;
}

bool read(const fs::path& file, Bytes& bytes) { return files::read(file, bytes) == Error::ok; }

// Nothing where both are the same; else fills in the pair.
std::optional<Difference> difference(const fs::path& old_folder, const fs::path& new_folder, const std::string& name,
                                     Image& pair) {
    Bytes before, after;
    Image old, now;
    Difference found{.name = name};
    // The tests run from cheap to dear: equal bytes need no decoding, and files that differ only
    // in their bytes still count as the same once no pixel does.
    if (!read(old_folder / name, before) || !read(new_folder / name, after)) found.fault = "cannot be read";
    else if (before == after) return {};
    else if (Image::decode(before, old) != Error::ok || Image::decode(after, now) != Error::ok)
        found.fault = "is no whole picture";
    else if (compare(old, now, found); found.fault.empty() && found.most == 0) return {};
    // A file that couldn't be read or decoded leaves its picture empty, and then there is a fault
    // to tell but no pair.
    if (!old.empty() && !now.empty()) pair = pair_of(old, now, found);
    return found;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4) return std::fputs("picture_pairs OLD NEW PAIRS\n", stderr), 2;
    const fs::path old_folder = arguments[1], new_folder = arguments[2], pairs = arguments[3];
    const std::set<std::string> old = pictures_in(old_folder), now = pictures_in(new_folder);
    std::vector<std::string> both;
    // A picture that only one folder has is passed over, and the total at the end counts the
    // common ones alone.
    std::ranges::set_intersection(old, now, std::back_inserter(both));

    // Pairs get their numbers once all are known.
    std::vector<std::optional<Difference>> found(both.size());
    // The index keeps the names apart while several threads save at once.
    const auto unsorted = [&](size_t i) { return pairs / format("unsorted_%zu.png", i); };
    std::atomic<size_t> next = 0;
    // The number of processors may be reported as 0, and without at least one thread nothing would
    // be compared.
    std::vector<std::thread> threads(std::max(1u, std::thread::hardware_concurrency()));
    for (std::thread& thread : threads) {
        thread = std::thread([&] {
            // The atomic counter gives each index to one thread, which alone writes that element
            // of a vector that no longer grows, so no lock is needed.
            for (size_t i; (i = next++) < both.size();) {
                Image pair;
                found[i] = difference(old_folder, new_folder, both[i], pair);
                if (!pair.empty()) pair.save_png(unsorted(i));
            }
        });
    }
    // The results may be read only after this, when no thread writes any more.
    for (std::thread& thread : threads) thread.join();

    std::vector<size_t> order;
    for (size_t i = 0; i < both.size(); ++i) {
        if (found[i]) order.push_back(i);
    }
    // Faults come first, then more changed blocks, then the larger share of pixels; equal ones
    // stay in the order of their names.
    std::ranges::stable_sort(order, std::greater(), [&](size_t i) {
        return std::tuple(!found[i]->fault.empty(), found[i]->blocks, found[i]->pixels);
    });
    int number = 0;
    for (const size_t i : order) {
        const Difference& one = *found[i];
        std::string file = one.name;
        // A picture in a subfolder must not ask for a folder among the pairs: a/b.png becomes
        // 001_a_b.png, and the number keeps names apart that the underscore makes alike.
        std::ranges::replace(file, '/', '_');
        file = format("%03d_", ++number) + file;
        // Some faults have no pair to rename, and with the error taken here instead of thrown
        // their line is still printed.
        std::error_code without_pair;
        fs::rename(unsorted(i), pairs / file, without_pair);
        if (!one.fault.empty()) std::printf("%s %s\n", file.c_str(), one.fault.c_str());
        else
            std::printf("%s %d blocks, %.2f %% of the pixels, by up to %d of 255\n", file.c_str(), one.blocks,
                        100 * one.pixels, one.most);
    }
    std::printf("%zu of %zu pictures differ\n", order.size(), both.size());
    return !order.empty();
}
