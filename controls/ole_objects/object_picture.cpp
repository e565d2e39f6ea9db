/*
 * Turns the stored data of an embedded object into something that can be painted, printed and
 * copied. The constructor settles on one of three forms: a metafile, a decoded bitmap, or a box
 * with a label if neither is available. Screen, printer and clipboard output of metafiles and
 * boxes goes through Draw, which picks the form. Paint adds a cache for drawings that take long on
 * the screen, and DrawToPicture renders into pixels for that cache and for the clipboard.
 */
#include "controls/ole_objects/object_picture.h"

#include <QPainter>
#include <algorithm>

#include "controls/base/library_startup.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/ole_objects/strings.enu.h"
#include "platform/bitmap.h"
#include "platform/clock.h"
#include "platform/code_page.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/metafile.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/resources.h"
#include "platform/metafile_header.h"

namespace controls {
namespace {

constexpr uint32_t kPackagePicture = 340;
constexpr int32_t kInch = 1440;
constexpr size_t kMaxLabel = 255;

// Sizes of zero or less become one inch, and tiny ones at least one twip, so a side is never
// empty. For example, 2540 gives 1440.
int32_t ToTwips(int32_t himetric) {
  return himetric > 0 ? std::max(ole::HimetricToTwips(himetric), 1) : kInch;
}

std::string GetLabel(const StoredObject& stored) {
  if (stored.package) {
    // The name may contain a path with either kind of slash. Without a slash, find_last_of returns
    // npos, and npos + 1 is 0, so the whole name is kept.
    const std::string& name = stored.package->name;
    return platform::Transliterate(
        platform::Decode(name.substr(name.find_last_of("/\\") + 1), platform::kUtf8));
  }
  return stored.className.empty() ? Ctl_Text(msg::kEmbeddedObject) : stored.className;
}

// Returns the part of the text that fits into the first line. Names of files and classes have few spaces, so
// a line can also end after a period, hyphen or underscore, or else after any character.
std::string_view GetFirstLine(const desk::Font& font, std::string_view text, double width) {
  // The line gets at least one character even if that is too wide, so a label always makes
  // progress. If "annual_repor" is all that fits of "annual_report.txt", the line ends after the
  // underscore: "annual_" is first and "report.txt" is left.
  size_t length = 1;
  while (length < text.size() && font.Width(text.substr(0, length + 1)) <= width) ++length;
  const size_t sign = text.substr(0, length).find_last_of(" .-_");
  return text.substr(0, length < text.size() && sign != std::string_view::npos ? sign + 1 : length);
}

}  // namespace

ObjectPicture::ObjectPicture(const StoredObject& stored) : size_{kInch, kInch} {
  // A metafile is kept as it is and drawn anew for each size. Other pictures are decoded now, and
  // if that fails, the object falls back to the box.
  if (stored.picture && stored.picture->kind == ole::ObjectPicture::Kind::kMetafile) {
    metafile_ = stored.picture;
  } else if (const auto raster =
                 stored.picture ? platform::DecodeBitmap(stored.picture->bytes) : std::nullopt) {
    bitmap_ = desk::Picture::FromPixels({raster->width, raster->height}, raster->pixels);
  }
  if (metafile_ || bitmap_) {
    // The stored size counts, not the pixel dimensions of the bitmap. The box keeps the square
    // inch set above.
    size_ = {ToTwips(stored.picture->width), ToTwips(stored.picture->height)};
    return;
  }
  label_ = GetLabel(stored).substr(0, kMaxLabel);
  if (stored.package) icon_ = desk::Res_Picture(GetResourceHandle(), kPackagePicture);
}

void ObjectPicture::Paint(ZDC surface, const ZRECT& rect) const {
  constexpr uint64_t kQuick = 300;  // in milliseconds
  // Paper gets the complete picture, without a time limit or the cache.
  if (desk::Draw_IsPrinter(surface)) return Draw(surface, rect, 0);
  // The size is measured after the painter's transformation, so a scaled surface gets a cached
  // picture with enough pixels.
  const ZSIZE pixels =
      desk::FromQt(desk::Draw_Painter(surface)->deviceTransform().mapRect(desk::ToQt(rect)).size());
  if (slowDrawingSize_ == pixels) return desk::Draw_Picture(surface, slowDrawing_, rect);
  const uint64_t start = platform::GetMonotonicMilliseconds();
  Draw(surface, rect, desk::kScreenTimeLimit);
  // Drawings below 300 milliseconds are never cached. A slower one is drawn a second time into a
  // picture, and later paints of the same size reuse that.
  if (platform::GetMonotonicMilliseconds() - start < kQuick) return;
  slowDrawing_ = DrawToPicture({1.0 * pixels.width, 1.0 * pixels.height}, desk::kScreenTimeLimit);
  // The empty size marks the cache as unusable, so after an expired limit the next paint draws
  // again. Otherwise the full size is kept even if DrawToPicture had to make the picture smaller,
  // because the comparison above uses the full size.
  slowDrawingSize_ = desk::SharedTimeLimit::IsExpired() ? ZSIZE() : pixels;
}

void ObjectPicture::Draw(ZDC surface, const ZRECT& rect, uint32_t timeLimit) const {
  if (!desk::Draw_IsPrinter(surface)) desk::Draw_Fill(surface, rect, desk::kWhite);
  if (metafile_) {
    desk::Draw_Metafile(surface, metafile_->bytes, rect, {metafile_->width, metafile_->height}, timeLimit);
  } else if (bitmap_) {
    desk::Draw_Picture(surface, bitmap_, rect);
  } else {
    PaintBox(surface, rect);
  }
}

// Lays out the icon and the text in a square of one inch, which is scaled to fit into the center of the
// rectangle.
void ObjectPicture::PaintBox(ZDC surface, const ZRECT& rect) const {
  constexpr double kSide = desk::kPixelsPerInch, kPadding = 4, kIconSide = 48, kTextSize = 11;
  // The shorter side decides: with 96 pixels per inch, a rectangle of 400 by 200 gives a scale of
  // 200 / 96 and a left margin of 100.
  const double scale = std::min(rect.Width(), rect.Height()) / kSide;
  if (scale <= 0) return;
  // The frame surrounds the whole rectangle, so it is drawn before the coordinates are moved and
  // scaled.
  desk::Draw_Frame(surface, rect, desk::Rgb(0xA0, 0xA0, 0xA0), desk::Draw_Resolution(surface) / kSide);
  const desk::SavedState saved(surface);
  desk::Draw_Translate(surface, rect.left + (rect.Width() - kSide * scale) / 2,
                       rect.top + (rect.Height() - kSide * scale) / 2);
  desk::Draw_Scale(surface, scale, scale);

  const desk::Font font = desk::Font().WithSize(kTextSize);
  const std::string_view first = GetFirstLine(font, label_, kSide - 2 * kPadding);
  const std::string_view rest = std::string_view(label_).substr(first.size());
  const double iconHeight = icon_ ? kIconSide + kPadding : 0;
  // Icon and text are centered together. Without an icon, its height counts as 0 and the text
  // alone is centered.
  double top = (kSide - iconHeight - (rest.empty() ? 1 : 2) * font.Height()) / 2;
  desk::Draw_Picture(surface, icon_,
                     {(kSide - kIconSide) / 2, top, (kSide + kIconSide) / 2, top + kIconSide});
  top += iconHeight;
  for (const std::string_view line : {first, rest}) {
    if (line.empty()) break;
    desk::Draw_Label(surface, font, {kPadding, top, kSide - kPadding, top + font.Height()}, line,
                     desk::kBlack, desk::kAlignCenter | desk::kEllipsis);
    top += font.Height();
  }
}

desk::Picture ObjectPicture::DrawToPicture(desk::PointF size, uint32_t timeLimit) const {
  constexpr double kMaxSide = 4096;
  // Both sides shrink by the same factor: 8192 by 2048 becomes 4096 by 1024. Each side keeps at
  // least one pixel.
  const double scale = std::min(1.0, kMaxSide / std::max(size.x, size.y));
  const auto pixels = [&](double side) { return std::max(static_cast<int32_t>(side * scale + 0.5), 1); };
  const ZRECT whole = ZRECT::FromPositionAndSize({}, {pixels(size.x), pixels(size.y)});
  const desk::Canvas canvas(whole.Size());
  Draw(canvas.GetSurface(), whole, timeLimit);
  return canvas.ToPicture();
}

desk::Picture ObjectPicture::ToPixels() const {
  constexpr double kScale = 1.0 * desk::kPixelsPerInch / kInch;
  // A bitmap is returned with its own pixels, whatever its stored size. Other forms are drawn at
  // natural size, where 1440 twips are one inch.
  return bitmap_ ? bitmap_ : DrawToPicture({size_.width * kScale, size_.height * kScale}, 0);
}

void ObjectPicture::CopyToClipboard(const std::shared_ptr<const ObjectPicture>& picture) {
  desk::ClipOffer offer;
  // The functions share ownership of the picture, so they still work after the object is
  // destroyed.
  if (picture->metafile_ && platform::IsWindowsMetafile(picture->metafile_->bytes))
    offer.Add(desk::CF_METAFILEPICT, [picture] { return ole::MakeMetafileFile(*picture->metafile_); });
  offer.AddPicture([picture] { return picture->ToPixels(); });
  offer.Commit();
}

}  // namespace controls
