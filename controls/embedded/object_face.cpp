/*
 * Shows an embedded object as its stored picture, or else as a framed box with a label. The
 * constructor settles which of these applies, and `Paint`, printing and the clipboard all go
 * through `Draw`, which picks the branch from what the constructor kept. `Paint` is const but
 * keeps pixels of drawings that took long, and reuses them while the size on the device stays the
 * same.
 */
#include "controls/embedded/object_face.h"

#include <QPainter>
#include <algorithm>

#include "controls/embedded/strings.enu.h"
#include "controls/errors/errors.h"
#include "controls/frame/library.h"
#include "platform/bitmap.h"
#include "platform/clock.h"
#include "platform/code_page.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/metafile.h"
#include "platform/desk/resources.h"
#include "platform/desk/toolkit.h"
#include "platform/metafile_header.h"

namespace controls {
namespace {

constexpr uint32_t kPackagePicture = 340;
constexpr int32_t kInch = 1440;
constexpr size_t kLongestLabel = 255;

// Zero and negative measures become one inch, and tiny ones at least 1 twip, so no side is ever
// empty. For example, 2540 gives 1440.
int32_t TwipsOf(int32_t himetric) {
  return himetric > 0 ? std::max(ole::HimetricToTwips(himetric), 1) : kInch;
}

// Without a slash, `find_last_of` returns npos, and adding 1 wraps to 0, so the whole name is
// kept. "docs/a.txt" gives "a.txt".
std::string LabelOf(const StoredObject& stored) {
  if (stored.package) {
    const std::string& name = stored.package->name;
    return platform::ToNearest(platform::Decode(name.substr(name.find_last_of("/\\") + 1), platform::kUtf8));
  }
  return stored.className.empty() ? Ctl_Text(msg::kEmbeddedObject) : stored.className;
}

// Names of files and classes have few blanks: a line ends after the last sign that fits, else anywhere.
std::string_view FirstLine(const desk::Font& font, std::string_view text, double width) {
  // Starts at 1 so that a line takes at least one character, however narrow the width. Otherwise
  // the rest would never get shorter.
  size_t length = 1;
  while (length < text.size() && font.Width(text.substr(0, length + 1)) <= width) ++length;
  // If 12 characters of "Quarterly report.xls" fit, the last sign is the blank at 9, so the line
  // is "Quarterly " and "report.xls" remains.
  const size_t sign = text.substr(0, length).find_last_of(" .-_");
  return text.substr(0, length < text.size() && sign != std::string_view::npos ? sign + 1 : length);
}

}  // namespace

ObjectFace::ObjectFace(const StoredObject& stored) : size_{kInch, kInch} {
  // Metafiles are kept as they are and drawn anew at each size. A picture that can't be decoded
  // leaves both members empty, so the object gets the box, one inch square.
  if (stored.picture && stored.picture->kind == ole::Presentation::Kind::kMetafile) {
    metafile_ = stored.picture;
  } else if (const auto raster =
                 stored.picture ? platform::DecodeBitmap(stored.picture->bytes) : std::nullopt) {
    bitmap_ = desk::Picture::FromPixels({raster->width, raster->height}, raster->pixels);
  }
  if (metafile_ || bitmap_) {
    size_ = {TwipsOf(stored.picture->width), TwipsOf(stored.picture->height)};
    return;
  }
  label_ = LabelOf(stored).substr(0, kLongestLabel);
  if (stored.package) icon_ = desk::Res_Picture(ResourceHandle(), kPackagePicture);
}

void ObjectFace::Paint(ZDC surface, const ZRECT& rect) const {
  constexpr uint64_t kQuick = 300;  // milliseconds
  if (desk::Draw_IsPrinter(surface)) return Draw(surface, rect, 0);
  // Measured after the transform, so zooming changes the size and the kept pixels no longer match.
  const ZSIZE pixels =
      desk::FromQt(desk::Draw_Painter(surface)->deviceTransform().mapRect(desk::ToQt(rect)).size());
  if (slowFor_ == pixels) return desk::Draw_Picture(surface, slow_, rect);
  const uint64_t start = platform::Milliseconds();
  Draw(surface, rect, desk::kPatienceOnScreen);
  if (platform::Milliseconds() - start < kQuick) return;
  // Draws a second time, into a picture. This doubles the cost once, but later paints at this size
  // only copy it. If the patience ran out, no size is noted, and the next paint draws again.
  slow_ = Drawn({1.0 * pixels.width, 1.0 * pixels.height}, desk::kPatienceOnScreen);
  slowFor_ = desk::SharedPatience::IsOver() ? ZSIZE() : pixels;
}

void ObjectFace::Draw(ZDC surface, const ZRECT& rect, uint32_t patience) const {
  if (!desk::Draw_IsPrinter(surface)) desk::Draw_Fill(surface, rect, desk::kWhite);
  if (metafile_) {
    desk::Draw_Metafile(surface, metafile_->bytes, rect, {metafile_->width, metafile_->height}, patience);
  } else if (bitmap_) {
    desk::Draw_Picture(surface, bitmap_, rect);
  } else {
    PaintBox(surface, rect);
  }
}

// What the box holds is laid out in a square of an inch, and scaled into its middle.
void ObjectFace::PaintBox(ZDC surface, const ZRECT& rect) const {
  constexpr double kSide = desk::kPixelsPerInch, kPadding = 4, kIconSide = 48, kTextSize = 11;
  const double scale = std::min(rect.Width(), rect.Height()) / kSide;
  if (scale <= 0) return;
  // The frame comes before the scaling, so its width depends on the resolution and not on the size
  // of the box.
  desk::Draw_Frame(surface, rect, desk::Rgb(0xA0, 0xA0, 0xA0), desk::Draw_Resolution(surface) / kSide);
  const desk::SavedState saved(surface);
  desk::Draw_Translate(surface, rect.left + (rect.Width() - kSide * scale) / 2,
                       rect.top + (rect.Height() - kSide * scale) / 2);
  desk::Draw_Scale(surface, scale, scale);

  const desk::Font font = desk::Font().WithSize(kTextSize);
  const std::string_view first = FirstLine(font, label_, kSide - 2 * kPadding);
  const std::string_view rest = std::string_view(label_).substr(first.size());
  const double iconHeight = icon_ ? kIconSide + kPadding : 0;
  // Centers the icon, if there is one, and one or two lines of text as a single block.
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

desk::Picture ObjectFace::Drawn(desk::PointF size, uint32_t patience) const {
  constexpr double kLongestSide = 4096;
  // Both sides shrink by the same factor: 8192 by 2048 becomes 4096 by 1024.
  const double scale = std::min(1.0, kLongestSide / std::max(size.x, size.y));
  const auto pixels = [&](double side) { return std::max(static_cast<int32_t>(side * scale + 0.5), 1); };
  const ZRECT whole = ZRECT::At({}, {pixels(size.x), pixels(size.y)});
  const desk::Canvas canvas(whole.Size());
  Draw(canvas.Dc(), whole, patience);
  return canvas.ToPicture();
}

desk::Picture ObjectFace::ToPixels() const {
  constexpr double kScale = 1.0 * desk::kPixelsPerInch / kInch;
  return bitmap_ ? bitmap_ : Drawn({size_.width * kScale, size_.height * kScale}, 0);
}

void ObjectFace::CopyToClipboard(const std::shared_ptr<const ObjectFace>& face) {
  desk::ClipOffer offer;
  // The callbacks hold the shared pointer, so the face outlives its owner for as long as the
  // clipboard may ask for data.
  if (face->metafile_ && platform::IsWindowsMetafile(face->metafile_->bytes))
    offer.Add(desk::CF_METAFILEPICT, [face] { return ole::ToMetafileFile(*face->metafile_); });
  offer.AddPicture([face] { return face->ToPixels(); });
  offer.Commit();
}

}  // namespace controls
