// Reduces the number of colors with the median cut algorithm. Colors are treated as the same color if the
// upper five bits of their red, green and blue values are the same. Red, green and blue are the axes of a
// three-dimensional space. The box that contains all colors in this space is cut in two at the median of its
// longest side. The resulting boxes are cut in the same way until there are enough of them. Each box then
// becomes one color in the palette.
#include "handlers/graphics/color_reduction.h"

#include <numeric>
#include <span>
#include <vector>

namespace handlers::graphics {
namespace {

struct Bin {
  uint32_t Mean(size_t part) const { return static_cast<uint32_t>((sums[part] + count / 2) / count); }

  uint64_t count = 0;
  uint64_t sums[3] = {};  // sums of the red, green and blue values
  uint8_t index = 0;      // index of the color in the palette
};

constexpr size_t GetBin(uint32_t color) {
  return (color >> 9 & 0x7C00) | (color >> 6 & 0x3E0) | (color >> 3 & 0x1F);
}

class Box {
 public:
  explicit Box(std::span<Bin*> bins) : bins_(bins) {
    for (size_t part = 0; part < 3; ++part) {
      const auto mean = [part](const Bin* bin) { return bin->Mean(part); };
      const auto [least, most] = std::ranges::minmax(bins, {}, mean);
      if (const uint32_t length = mean(most) - mean(least); length > length_)
        length_ = length, longest_ = part;
    }
    for (const Bin* bin : bins) count_ += bin->count;
  }

  // Estimates how much the picture would suffer if the entire box became a single color. The box with the
  // highest value is cut next. Returns 0 if the box contains only one color.
  double Urgency() const { return static_cast<double>(length_) * length_ * count_; }

  std::pair<Box, Box> Cut() const {
    std::ranges::sort(bins_, {}, [this](const Bin* bin) { return bin->Mean(longest_); });
    size_t at = 0;
    for (uint64_t passed = 0; at + 1 < bins_.size() && passed < count_ / 2; ++at) passed += bins_[at]->count;
    at = std::max<size_t>(at, 1);
    return {Box(bins_.first(at)), Box(bins_.subspan(at))};
  }

  uint32_t Color() const {
    uint32_t color = 0xFF;
    for (size_t part = 0; part < 3; ++part) {
      uint64_t sum = 0;
      for (const Bin* bin : bins_) sum += bin->sums[part];
      color = color << 8 | static_cast<uint32_t>((sum + count_ / 2) / count_);
    }
    return color;
  }
  void SetIndex(uint8_t index) const {
    for (Bin* bin : bins_) bin->index = index;
  }

 private:
  std::span<Bin*> bins_;
  uint32_t length_ = 0;
  size_t longest_ = 0;
  uint64_t count_ = 0;
};

// Returns the picture's colors, sorted, or an empty vector if there are more than `maxCount`.
std::vector<uint32_t> OwnColors(std::span<const uint32_t> pixels, size_t maxCount) {
  std::vector<uint32_t> colors;
  for (uint32_t last = 0; const uint32_t pixel : pixels) {
    if (pixel == last && !colors.empty()) continue;
    last = pixel;
    const auto place = std::ranges::lower_bound(colors, pixel);
    if (place != colors.end() && *place == pixel) continue;
    if (colors.size() == maxCount) return {};
    colors.insert(place, pixel);
  }
  return colors;
}

}  // namespace

QImage ReduceColors(const Image& image, size_t maxColors) {
  QImage indexed(image.width, image.height, QImage::Format_Indexed8);
  if (indexed.isNull() || !image.pixels) return {};
  const std::span pixels(image.pixels.get(), static_cast<size_t>(image.width) * image.height);
  const auto fill = [&](const std::vector<uint32_t>& colors, const auto& indexOf) {
    indexed.setColorTable({colors.begin(), colors.end()});
    for (int y = 0; y < image.height; ++y)
      std::ranges::transform(pixels.subspan(static_cast<size_t>(y) * image.width, image.width),
                             indexed.scanLine(y), indexOf);
    return indexed;
  };
  if (const std::vector<uint32_t> own = OwnColors(pixels, maxColors); !own.empty())
    return fill(own, [&](uint32_t pixel) {
      return static_cast<uint8_t>(std::ranges::lower_bound(own, pixel) - own.begin());
    });

  std::vector<Bin> bins(1 << 15);
  for (const uint32_t pixel : pixels) {
    Bin& bin = bins[GetBin(pixel)];
    ++bin.count;
    for (size_t part = 0; part < 3; ++part) bin.sums[part] += pixel >> (16 - 8 * part) & 255;
  }
  std::vector<Bin*> used;
  for (Bin& bin : bins)
    if (bin.count > 0) used.push_back(&bin);
  std::vector<Box> boxes{Box(used)};
  while (boxes.size() < maxColors) {
    const auto next = std::ranges::max_element(boxes, {}, &Box::Urgency);
    if (next->Urgency() == 0) break;
    const auto [first, second] = next->Cut();
    *next = first;
    boxes.push_back(second);
  }
  std::vector<uint32_t> colors;
  for (const Box& box : boxes) {
    box.SetIndex(static_cast<uint8_t>(colors.size()));
    colors.push_back(box.Color());
  }
  return fill(colors, [&](uint32_t pixel) { return bins[GetBin(pixel)].index; });
}

}  // namespace handlers::graphics
