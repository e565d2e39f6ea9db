// The `Player` functions for bitmaps. A metafile can combine the bits of a bitmap with those of the
// background. Printers can't do this. Instead, pixels that would leave the background unchanged are made
// transparent.
//
// To draw a picture with transparent parts, many metafiles first draw a mask and then the picture. A bitmap
// that may be such a mask is therefore not drawn until it is certain that no matching picture follows.
#include "platform/desk/metafile/player.h"
#include "platform/desk/qt_interop.h"

namespace desk::metafile {
namespace {

// This byte of a raster operation is a truth table: bit 4 * brush + 2 * source + background is the
// result for those three input bits. kAnd sets bits 3 and 7, where source and background are both
// 1.
enum Operation : uint32_t {
  kAllBlack = 0x00,
  kInverseCopy = 0x33,
  kXor = 0x66,
  kAnd = 0x88,
  kBrushAnd = 0xA0,
  kBrushWhereBlack = 0xB8,
  kCopy = 0xCC,
  kBrushWhereWhite = 0xE2,
  kOr = 0xEE,
  kBrush = 0xF0,
  kAllWhite = 0xFF,
};

constexpr uint32_t kColorBits = 0xFFFFFF;
constexpr double kReach = 1e7;

uint32_t GetOperation(const Blit& blit) {
  return blit.operation >> 16 & 0xFF;
}

// Returns the part of the bitmap inside `source`, which may be mirrored. If nothing is inside, the
// whole bitmap is returned; `DrawGradient` in emf_reader.cpp relies on this, because it passes no
// source rectangle.
platform::Raster CropRaster(platform::Raster whole, const RectF& source) {
  const QRect part = (ToQt(source).normalized() & QRectF(0, 0, whole.width, whole.height)).toRect();
  if (part.isEmpty() || part.size() == QSize(whole.width, whole.height)) return whole;
  platform::Raster result{part.width(), part.height()};
  // `QRect::bottom()` is the last row of the rectangle, not the one after it.
  for (size_t y = part.top(); y <= static_cast<size_t>(part.bottom()); ++y) {
    const uint32_t* row = &whole.pixels[y * whole.width + part.left()];
    result.pixels.insert(result.pixels.end(), row, row + part.width());
  }
  return result;
}

// Makes pixels transparent where the mask has `color`. The sizes can differ: if the picture is 4
// pixels wide and the mask 2, x = 3 reads mask column 3 * 2 / 4 = 1. Both can be the same raster,
// because each pixel is read before it is cleared.
void ClearWhere(platform::Raster* picture, const platform::Raster& mask, uint32_t color) {
  for (size_t y = 0; y < static_cast<size_t>(picture->height); ++y) {
    const uint32_t* maskRow = &mask.pixels[y * mask.height / picture->height * mask.width];
    for (size_t x = 0; x < static_cast<size_t>(picture->width); ++x)
      if ((maskRow[x * mask.width / picture->width] & kColorBits) == color)
        picture->pixels[y * picture->width + x] = 0;
  }
}

}  // namespace

// All bitmaps of this player share `pixelsLeft_`. It is charged before decoding, because a tiny
// header can announce a huge picture. The product needs 64 bits: 65536 * 65536 doesn't fit into
// 32.
std::optional<platform::Raster> Player::DecodeBitmap(std::string_view headerAndTable, std::string_view bits) {
  const auto header = platform::ReadBitmapHeader(headerAndTable);
  if (!header || (pixelsLeft_ -= int64_t{header->width} * header->height) < 0) return std::nullopt;
  return platform::DecodeBitmap(headerAndTable, bits);
}

std::optional<platform::Raster> Player::DecodeBitmap(std::string_view packedBitmap) {
  const auto header = platform::ReadBitmapHeader(packedBitmap);
  return header ? DecodeBitmap(
                      packedBitmap,
                      platform::LittleEndianReader(packedBitmap).Skip(header->bitsOffset).GetRemainingBytes())
                : std::nullopt;
}

// A usable pattern also gets gray as its `color`, because `Draw` only looks at the color when it
// recolors a mask.
LogicalBrush Player::MakePatternBrush(std::optional<platform::Raster> pattern, bool isStencil) {
  constexpr size_t kMaxPatternPixels = 512 * 512;
  constexpr ZCOLOR kGray = 0x808080;
  if (!pattern || pattern->pixels.size() > kMaxPatternPixels) return {{kGray}};
  const Picture picture = Picture::FromPixels({pattern->width, pattern->height}, pattern->pixels);
  return {{.color = kGray, .pattern = picture}, isStencil ? picture : Picture()};
}

// In a bottom-up bitmap, `source` counts rows from the bottom, but the raster starts at the top.
// With a height of 100, rows 10 to 30 become 70 to 90. The sign of the height stays the same.
void Blit::AdjustSourceToRowOrder(std::string_view bitmapHeader) {
  const auto header = platform::ReadBitmapHeader(bitmapHeader);
  if (header && !header->topDown)
    source = {source.left, header->height - source.bottom, source.right, header->height - source.top};
}

void Player::Draw(const Blit& blit, std::optional<platform::Raster> raster) {
  const uint32_t operation = GetOperation(blit);
  // Compares the table entries for source = 1, shifted down by 2, with those for source = 0. kCopy
  // gives 0x33 and 0, so it uses the source; kBrush gives 0x30 twice, so it doesn't.
  const bool usesSource = (operation >> 2 & 0x33) != (operation & 0x33);
  if (!usesSource) return DrawWithoutSource(blit);
  if (!raster) return;

  // `CropRaster` normalizes a mirrored source, so the target is mirrored instead.
  RectF target = blit.target;
  if (blit.source.Width() < 0) std::swap(target.left, target.right);
  if (blit.source.Height() < 0) std::swap(target.top, target.bottom);
  // The first matrix maps the unit square to the target, so layers that cover the same area have
  // equal matrices even if their bitmaps differ in size.
  Layer layer{operation,
              QTransform(target.Width(), 0, 0, target.Height(), target.left, target.top) * blit.placement *
                  GetLogicalToSurface(),
              CropRaster(std::move(*raster), blit.source)};
  if (operation == kInverseCopy)
    for (uint32_t& pixel : layer.raster.pixels) pixel ^= kColorBits;
  if (operation == kBrushWhereBlack || operation == kBrushWhereWhite) {
    const uint32_t brushColor = ToQColor(state.brush.brush.color).rgba();
    for (uint32_t& pixel : layer.raster.pixels)
      pixel = ((pixel & kColorBits) == 0) == (operation == kBrushWhereBlack) ? brushColor : 0;
  }

  if (pendingLayer_ && pendingLayer_->toSurface == layer.toSurface) {
    const bool isPictureAfterMask =
        pendingLayer_->operation == kAnd && (operation == kOr || operation == kXor);
    // Where the mask leaves the background unchanged (white for kAnd, black for kOr), the picture
    // becomes transparent. Everywhere else it replaces the background, so it can be copied without
    // drawing the mask.
    if (isPictureAfterMask || (pendingLayer_->operation == kOr && operation == kAnd)) {
      ClearWhere(&layer.raster, pendingLayer_->raster, isPictureAfterMask ? kColorBits : 0);
      layer.operation = kCopy;
      pendingLayer_.reset();
    } else if (pendingLayer_->operation == kXor && operation == kAnd) {
      // The pending layer is a picture, and the new layer is its mask. The metafile will draw the same
      // picture again after the mask, so the pending layer isn't needed.
      pendingLayer_.reset();
    }
  }
  if (!PrepareDrawing()) return;
  // The result of these depends on the background, so they wait for a matching layer. A picture
  // that was combined with its mask is kCopy by now.
  if (layer.operation == kAnd || layer.operation == kOr || layer.operation == kXor)
    pendingLayer_ = std::move(layer);
  else
    DrawLayer(layer);
}

void Player::DrawWithoutSource(const Blit& blit) {
  const Path target = Path().AddRect(blit.target);
  const uint32_t operation = GetOperation(blit);
  if (operation == kAllBlack || operation == kAllWhite)
    FillArea(target, {{operation == kAllBlack ? kBlack : kWhite}});
  if (operation == kBrush || (operation == kBrushAnd && state.brush.brush.color != kWhite))
    FillArea(target, state.brush);
}

void Player::DrawPendingLayer() {
  if (!pendingLayer_) return;
  // The layer is its own mask: the color that changes nothing, white for kAnd and black for kOr
  // and kXor, becomes transparent.
  ClearWhere(&pendingLayer_->raster, pendingLayer_->raster,
             pendingLayer_->operation == kAnd ? kColorBits : 0);
  DrawLayer(*pendingLayer_);
  pendingLayer_.reset();
}

void Player::DrawLayer(const Layer& layer) {
  const QTransform& t = layer.toSurface;
  const double width = std::hypot(t.m11(), t.m12()), height = std::hypot(t.m21(), t.m22());
  // The condition is negated as a whole so that it also rejects NaN, for which every comparison
  // here is false.
  if (!(width > 0 && height > 0 && width + height + std::abs(t.dx()) + std::abs(t.dy()) < kReach)) return;
  const SavedState saved(surface_);
  // The scale moves from the matrix to the size of the picture: if m11 is -200 and m12 is 0, the
  // matrix gets -1 and the width is 200. Rotation and mirroring stay in the matrix.
  Draw_Transform(surface_,
                 {t.m11() / width, t.m12() / width, t.m21() / height, t.m22() / height, t.dx(), t.dy()});
  Draw_Picture(surface_, Picture::FromPixels({layer.raster.width, layer.raster.height}, layer.raster.pixels),
               {0, 0, width, height});
}

}  // namespace desk::metafile
