// Reads Windows metafiles (WMF). After a header of 18 bytes, they consist of records with these parts:
//
//   size       4 bytes; the length of the whole record in units of 2 bytes
//   function   2 bytes
//   arguments  in reverse order for most functions: y before x, and bottom before left
#include "platform/desk/metafile/player.h"
#include "platform/desk/qt_interop.h"

namespace desk::metafile {
namespace {

using platform::LittleEndianReader;

// The low byte of a record's function. The high byte only contains the number of arguments.
enum Function : uint8_t {
  kEnd = 0x00,
  kSetBackground = 0x01,
  kSetBackgroundMode = 0x02,
  kSetMapMode = 0x03,
  kSetMix = 0x04,
  kSetFillMode = 0x06,
  kSetCharacterExtra = 0x08,
  kSetTextColor = 0x09,
  kSetWindowOrigin = 0x0B,
  kSetWindowExtent = 0x0C,
  kSetViewportOrigin = 0x0D,
  kSetViewportExtent = 0x0E,
  kOffsetWindow = 0x0F,
  kScaleWindow = 0x10,
  kOffsetViewport = 0x11,
  kScaleViewport = 0x12,
  kLineTo = 0x13,
  kMoveTo = 0x14,
  kExcludeClip = 0x15,
  kIntersectClip = 0x16,
  kArc = 0x17,
  kEllipse = 0x18,
  kPie = 0x1A,
  kRectangle = 0x1B,
  kRoundRectangle = 0x1C,
  kPatternBlit = 0x1D,
  kSave = 0x1E,
  kSetPixel = 0x1F,
  kOffsetClip = 0x20,
  kTextOut = 0x21,
  kDeviceBlit = 0x22,
  kDeviceStretch = 0x23,
  kPolygon = 0x24,
  kPolyline = 0x25,
  kRestore = 0x27,
  kFillRegion = 0x28,
  kFrameRegion = 0x29,
  kPaintRegion = 0x2B,
  kSelectClip = 0x2C,
  kSelect = 0x2D,
  kSetTextAlign = 0x2E,
  kChord = 0x30,
  kExtendedTextOut = 0x32,
  kBitsToDevice = 0x33,
  kPolygons = 0x38,
  kBlit = 0x40,
  kStretch = 0x41,
  kCreateBitmapBrush = 0x42,
  kStretchBits = 0x43,
  kDelete = 0xF0,
  kCreatePalette = 0xF7,
  kCreateOldBrush = 0xF8,
  kCreatePatternBrush = 0xF9,
  kCreatePen = 0xFA,
  kCreateFont = 0xFB,
  kCreateBrush = 0xFC,
  kCreateBitmapIndirect = 0xFD,
  kCreateBitmap = 0xFE,
  kCreateRegion = 0xFF,
};

constexpr size_t kHeaderSize = 18;
constexpr size_t kRecordHeadSize = 6;
constexpr size_t kMaxObjects = 1 << 16;
constexpr uint16_t kOpaqueMode = 2, kWindingMode = 2, kPatternStyle = 3;
constexpr int kMinBoldWeight = 600;

PointF ReadReversedPoint(LittleEndianReader& in) {
  const double y = in.ReadI16();
  return {static_cast<double>(in.ReadI16()), y};
}

RectF ReadReversedRect(LittleEndianReader& in) {
  const PointF end = ReadReversedPoint(in), start = ReadReversedPoint(in);
  return {start.x, start.y, end.x, end.y};
}

RectF MakeRect(PointF corner, PointF size) {
  return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

RectF ReadSizeAndCorner(LittleEndianReader& in) {
  const PointF size = ReadReversedPoint(in);
  return MakeRect(ReadReversedPoint(in), size);
}

QPointF ReadScaledExtent(QPointF extent, LittleEndianReader& in) {
  const double yBy = in.ReadI16(), y = in.ReadI16(), xBy = in.ReadI16(), x = in.ReadI16();
  return {extent.x() * x / xBy, extent.y() * y / yBy};
}

std::vector<PointF> ReadPoints(LittleEndianReader& in, size_t count) {
  std::vector<PointF> points;
  for (LittleEndianReader list(in.ReadBytes(4 * count)); !list.GetRemainingBytes().empty();)
    points.push_back(ZPOINT{list.ReadI16(), list.ReadI16()});
  return points;
}

LogicalFont ReadFont(LittleEndianReader& in) {
  LogicalFont font;
  font.height = in.ReadI16();
  font.width = in.ReadI16();
  font.escapement = in.ReadI16();
  font.spec.bold = in.Skip(2).ReadI16() >= kMinBoldWeight;
  font.ReadStyle(in);
  const std::string_view name = in.GetRemainingBytes().substr(0, 32);
  font.spec.face = name.substr(0, name.find('\0'));
  return font;
}

// Reads a region, which consists of horizontal bands. All numbers have 2 bytes.
//
//   region  10 unused bytes, number of bands, 10 unused bytes, bands
//   band    number of edges, top, bottom, x coordinate of each edge, number of edges again
Region ReadRegion(LittleEndianReader& in) {
  Region region;
  region.shape.winding = true;
  LittleEndianReader bands = in;
  size_t count = bands.Skip(10).ReadU16();
  for (bands.Skip(10); count > 0 && !bands.HasReadPastEnd(); --count, bands.Skip(2)) {
    const size_t edges = bands.ReadU16();
    const double top = bands.ReadI16(), bottom = bands.ReadI16();
    for (const PointF span : ReadPoints(bands, edges / 2))
      region.shape.AddRect({span.x, top, span.y, bottom});
  }
  return region;
}

// Converts a device-dependent bitmap to a packed bitmap. There is no color table, so this only works for
// black and white, or if each pixel has at least 16 bits. Otherwise, returns an empty string. The bitmap
// starts with the numbers below. They are followed by `gap` unused bytes, and then by the rows from top to
// bottom.
//
//   type, width, height, bytes per row   2 bytes each
//   number of planes, bits per pixel     1 byte each
std::string PackDeviceBitmap(LittleEndianReader in, size_t gap) {
  const int64_t width = in.Skip(2).ReadU16(), height = in.ReadU16(), rowSize = in.ReadU16();
  const int64_t planes = in.ReadU8(), depth = in.ReadU8();
  const auto packedRowSize = static_cast<size_t>((width * depth + 31) / 32 * 4);
  if (planes != 1 || (depth != 1 && depth < 16) || rowSize * 8 < width * depth) return {};
  std::string packed;
  platform::AppendLittleEndian<uint32_t>(&packed,
                                         {40, width, -height, depth << 16 | planes, 0, 0, 0, 0, 0, 0});
  if (depth == 1) platform::AppendLittleEndian<uint32_t>(&packed, {kBlack, kWhite});
  in.Skip(gap);
  for (int64_t y = 0; y < height && !in.HasReadPastEnd(); ++y) {
    std::string row(in.ReadBytes(rowSize));
    row.resize(packedRowSize);
    packed += row;
  }
  return packed;
}

class Reader {
 public:
  Reader(ZDC surface, const RectF& area, const Device& device, const TimeLimit& timeLimit)
      : size_(std::abs(device.frame.Width()), std::abs(device.frame.Height())),
        player_(surface, area, {{0, 0, size_.x(), size_.y()}, device.unitsPerInch}, timeLimit) {
    state_.mapMode = kAnisotropic;
    state_.windowOrigin = {device.frame.left, device.frame.top};
    state_.windowExtent = {device.frame.Width(), device.frame.Height()};
    state_.viewportExtent = size_;
  }

  // Executes a record. Returns false if the record is too short.
  bool Play(uint16_t function, LittleEndianReader in) {
    const auto low = static_cast<Function>(function);
    // The high byte of `function` is the number of arguments. If a bitmap record contains nothing except
    // these arguments, there is no bitmap, and one of the arguments is unused.
    const bool hasSource = in.GetRemainingBytes().size() != 2u * (function >> 8);
    SetAttribute(low, in) || SetMapping(low, in) || HandleObject(low, in) || DrawShape(low, in) ||
        DrawText(low, in) || DrawBitmap(low, in, hasSource);
    return !in.HasReadPastEnd();
  }

 private:
  // Executes records that change attributes. Returns false if this is another kind of record. The functions
  // below do the same for their kinds of records.
  bool SetAttribute(Function function, LittleEndianReader& in) {
    switch (function) {
      case kSetBackground:
        state_.background = DecodeColor(in.ReadU32());
        break;
      case kSetTextColor:
        state_.textColor = DecodeColor(in.ReadU32());
        break;
      case kSetBackgroundMode:
        state_.opaque = in.ReadU16() == kOpaqueMode;
        break;
      case kSetMix:
        state_.mixMode = in.ReadU16();
        break;
      case kSetFillMode:
        state_.winding = in.ReadU16() == kWindingMode;
        break;
      case kSetCharacterExtra:
        state_.characterExtra = in.ReadI16();
        break;
      case kSetTextAlign:
        state_.textAlign = in.ReadU16();
        break;
      case kSave:
        player_.Save();
        break;
      case kRestore:
        player_.Restore(in.ReadI16());
        break;
      case kExcludeClip:
        player_.ExcludeClip(ReadReversedRect(in));
        break;
      case kIntersectClip:
        player_.IntersectClip(ReadReversedRect(in));
        break;
      case kOffsetClip:
        player_.OffsetClip(ReadReversedPoint(in));
        break;
      case kSelectClip:
        if (const Region* region = Find<Region>(in.ReadU16()))
          player_.Select(*region);
        else
          player_.ResetClip();
        break;
      default:
        return false;
    }
    return true;
  }

  // Only the program that displays a metafile should determine the size and position of the picture. If the
  // file itself contains a viewport, this only describes the device on which the file was created. So the
  // metafile's window, which defines its logical coordinates, always fills the whole area.
  bool SetMapping(Function function, LittleEndianReader& in) {
    switch (function) {
      case kSetMapMode:
        if (const uint16_t mode = in.ReadU16(); mode != kPixels && !(hasWindow_ && mode <= kTwips))
          player_.SetMapMode(mode);
        break;
      case kSetWindowOrigin:
        state_.windowOrigin = ToQt(ReadReversedPoint(in));
        break;
      case kSetWindowExtent:
        SetWindowExtent(ToQt(ReadReversedPoint(in)));
        break;
      case kSetViewportOrigin:
        if (player_.SavedStateCount() > 0 && hasViewport_)
          state_.viewportOrigin = ToQt(ReadReversedPoint(in));
        break;
      case kSetViewportExtent:
        SetViewportExtent(ToQt(ReadReversedPoint(in)));
        break;
      case kOffsetWindow:
        state_.windowOrigin += ToQt(ReadReversedPoint(in));
        break;
      case kOffsetViewport:
        state_.viewportOrigin += ToQt(ReadReversedPoint(in));
        break;
      case kScaleWindow:
        player_.SetWindowExtent(ReadScaledExtent(state_.windowExtent, in));
        break;
      case kScaleViewport:
        player_.SetViewportExtent(ReadScaledExtent(state_.viewportExtent, in));
        break;
      default:
        return false;
    }
    return true;
  }

  void SetWindowExtent(QPointF extent) {
    if (extent.x() == 0 || extent.y() == 0) return;
    // If the proportions of the picture are unknown, the device is assumed to be a square. In this case, give
    // it the proportions of the metafile's window, so that letters are distorted in the same way as the rest
    // of the picture.
    if (!std::exchange(hasWindow_, true) && !hasViewport_ && size_.x() == size_.y()) {
      size_.ry() *= std::abs(extent.y() / extent.x());
      state_.viewportExtent = size_;
      player_.SetFrame({0, 0, size_.x(), size_.y()});
    }
    if (state_.mapMode < kIsotropic) {
      state_.mapMode = kAnisotropic;
      state_.viewportExtent = size_;
    }
    player_.SetWindowExtent(extent);
  }

  // The first viewport in a file is the size of the device on which the file was created.
  void SetViewportExtent(QPointF extent) {
    if (extent.x() == 0 || extent.y() == 0 || state_.mapMode < kIsotropic) return;
    if (!std::exchange(hasViewport_, true)) {
      size_ = extent;
      player_.SetFrame({0, 0, extent.x(), extent.y()});
    }
    player_.SetViewportExtent(extent);
  }

  bool HandleObject(Function function, LittleEndianReader& in) {
    switch (function) {
      case kCreatePen: {
        const uint16_t style = in.ReadU16();
        const int16_t width = in.ReadI16();
        Add(LogicalPen::FromStyle(style, width, in.Skip(2).ReadU32()));
        break;
      }
      case kCreateBrush: {
        const uint16_t style = in.ReadU16();
        const uint32_t color = in.ReadU32();
        Add(LogicalBrush::FromStyle(style, color, LittleEndianReader(in).ReadU16()));
        break;
      }
      case kCreateBitmapBrush: {
        const bool isDeviceBitmap = in.ReadU16() == kPatternStyle;
        const std::string_view bitmap = in.Skip(2).GetRemainingBytes();
        const bool isPacked = platform::ReadBitmapHeader(bitmap).has_value();
        AddPattern(isPacked ? std::string(bitmap) : PackDeviceBitmap(in, 0), isDeviceBitmap);
        break;
      }
      case kCreatePatternBrush:
        AddPattern(PackDeviceBitmap(in, 22), true);
        break;
      case kCreateFont:
        Add(ReadFont(in));
        break;
      case kCreateRegion:
        Add(ReadRegion(in));
        break;
      case kCreatePalette:
      case kCreateOldBrush:
      case kCreateBitmapIndirect:
      case kCreateBitmap:
        Add({});
        break;
      case kSelect:
        if (const size_t slot = in.ReadU16(); slot < objects_.size()) player_.Select(objects_[slot]);
        break;
      case kDelete:
        if (const size_t slot = in.ReadU16(); slot < objects_.size()) {
          objects_[slot] = {};
          freeSlots_.insert(slot);
        }
        break;
      default:
        return false;
    }
    return true;
  }

  void Add(const Object& object) {
    if (!freeSlots_.empty())
      objects_[freeSlots_.extract(freeSlots_.begin()).value()] = object;
    else if (objects_.size() < kMaxObjects)
      objects_.push_back(object);
  }

  void AddPattern(std::string_view packed, bool isDeviceBitmap) {
    const auto header = platform::ReadBitmapHeader(packed);
    Add(Player::MakePatternBrush(player_.DecodeBitmap(packed),
                                 isDeviceBitmap && header && header->depth == 1));
  }

  template <class Kind>
  const Kind* Find(size_t slot) const {
    return slot < objects_.size() ? std::get_if<Kind>(&objects_[slot]) : nullptr;
  }

  bool DrawShape(Function function, LittleEndianReader& in) {
    // Reports whether the record contains this many 16-bit arguments. If not, no part of the shape is drawn.
    const auto isComplete = [&](size_t words) {
      return !LittleEndianReader(in).Skip(2 * words).HasReadPastEnd() || !in.Skip(2 * words).HasReadPastEnd();
    };
    switch (function) {
      case kMoveTo:
        player_.MoveTo(ReadReversedPoint(in));
        break;
      case kLineTo:
        if (isComplete(2)) player_.LinesTo({{ReadReversedPoint(in)}});
        break;
      case kRectangle:
        if (isComplete(4)) player_.DrawRectangle(ReadReversedRect(in));
        break;
      case kEllipse:
        if (isComplete(4)) player_.DrawEllipse(ReadReversedRect(in));
        break;
      case kRoundRectangle:
        if (isComplete(6)) {
          const PointF corner = ReadReversedPoint(in);
          player_.DrawRectangle(ReadReversedRect(in), corner);
        }
        break;
      case kArc:
        if (isComplete(8)) DrawArc(ArcKind::kOpen, in);
        break;
      case kChord:
        if (isComplete(8)) DrawArc(ArcKind::kChord, in);
        break;
      case kPie:
        if (isComplete(8)) DrawArc(ArcKind::kPie, in);
        break;
      case kPolyline:
        player_.DrawLines(ReadPoints(in, in.ReadU16()));
        break;
      case kPolygon:
        player_.DrawShape(Path().AddPolygon(ReadPoints(in, in.ReadU16())));
        break;
      case kPolygons:
        DrawPolygons(in);
        break;
      case kSetPixel:
        if (isComplete(4)) {
          const ZCOLOR color = DecodeColor(in.ReadU32());
          player_.DrawPixel(ReadReversedPoint(in), color);
        }
        break;
      case kFillRegion:
      case kFrameRegion:
      case kPaintRegion:
        DrawRegion(function, in);
        break;
      default:
        return false;
    }
    return true;
  }

  void DrawArc(ArcKind kind, LittleEndianReader& in) {
    const PointF to = ReadReversedPoint(in), from = ReadReversedPoint(in);
    player_.DrawArc(kind, ReadReversedRect(in), from, to);
  }

  void DrawPolygons(LittleEndianReader& in) {
    Path path;
    const size_t count = in.ReadU16();
    for (LittleEndianReader counts(in.ReadBytes(2 * count)); !counts.GetRemainingBytes().empty();)
      path.AddPolygon(ReadPoints(in, counts.ReadU16()));
    if (!in.HasReadPastEnd()) player_.DrawShape(std::move(path));
  }

  void DrawRegion(Function function, LittleEndianReader& in) {
    const Region* region = Find<Region>(in.ReadU16());
    const LogicalBrush* brush = function == kPaintRegion ? &state_.brush : Find<LogicalBrush>(in.ReadU16());
    if (!region || !brush) return;
    if (function == kFrameRegion)
      player_.DrawFrame(region->shape, *brush, ReadReversedPoint(in).x);
    else
      player_.FillArea(region->shape, *brush);
  }

  bool DrawText(Function function, LittleEndianReader& in) {
    if (function != kTextOut && function != kExtendedTextOut) return false;
    TextRun run;
    if (function == kExtendedTextOut) run.origin = ReadReversedPoint(in);
    const size_t length = in.ReadU16();
    if (function == kExtendedTextOut) run.options = in.ReadU16();
    if (run.options & (TextRun::kFillsBox | TextRun::kClipsToBox)) {
      if (in.GetRemainingBytes().size() >= length + 8)
        run.box = ZRECT{in.ReadI16(), in.ReadI16(), in.ReadI16(), in.ReadI16()};
      else
        run.options = 0;  // some programs set these options but don't write a box
    }
    const std::string_view bytes = in.ReadBytes(length);
    in.Skip(length % 2);
    if (function == kTextOut) run.origin = ReadReversedPoint(in);
    std::vector<double> advances;
    while (advances.size() < length && in.GetRemainingBytes().size() >= 2) advances.push_back(in.ReadI16());
    if (function == kTextOut) advances.clear();
    if (!in.HasReadPastEnd()) player_.Text(std::move(run), bytes, advances);
    return true;
  }

  bool DrawBitmap(Function function, LittleEndianReader& in, bool hasSource) {
    Blit blit;
    switch (function) {
      case kPatternBlit:
        blit.operation = in.ReadU32();
        hasSource = false;
        blit.target = ReadSizeAndCorner(in);
        break;
      case kBlit:
      case kDeviceBlit: {
        blit.operation = in.ReadU32();
        const PointF corner = ReadReversedPoint(in);
        blit.target = ReadSizeAndCorner(in.Skip(hasSource ? 0 : 2));
        blit.source = MakeRect(corner, {std::abs(blit.target.Width()), std::abs(blit.target.Height())});
        break;
      }
      case kStretch:
      case kDeviceStretch:
      case kStretchBits:
        blit.operation = in.ReadU32();
        blit.source = ReadSizeAndCorner(in.Skip(function == kStretchBits ? 2 : 0));
        blit.target = ReadSizeAndCorner(in.Skip(hasSource || function == kStretchBits ? 0 : 2));
        break;
      case kBitsToDevice: {
        const PointF corner = ReadReversedPoint(in.Skip(6));
        blit.target = ReadSizeAndCorner(in);
        blit.source = MakeRect(corner, {blit.target.Width(), blit.target.Height()});
        break;
      }
      default:
        return false;
    }
    if (in.HasReadPastEnd()) return true;
    if (!hasSource) return player_.DrawWithoutSource(blit), true;
    if (function == kStretchBits || function == kBitsToDevice)
      blit.AdjustSourceToRowOrder(in.GetRemainingBytes());
    const bool isDeviceBitmap = function == kDeviceBlit || function == kDeviceStretch;
    player_.Draw(blit, isDeviceBitmap ? player_.DecodeBitmap(PackDeviceBitmap(in, 0))
                                      : player_.DecodeBitmap(in.GetRemainingBytes()));
    return true;
  }

  QPointF size_;  // size of the device on which the metafile was created
  Player player_;
  State& state_ = player_.state;
  bool hasWindow_ = false;
  bool hasViewport_ = false;
  std::vector<Object> objects_;
  std::set<size_t> freeSlots_;
};

}  // namespace

bool PlayWindowsMetafile(ZDC surface, const RectF& area, std::string_view bytes, const Device& device,
                         const TimeLimit& timeLimit) {
  Reader reader(surface, area, device, timeLimit);
  LittleEndianReader in(bytes);
  for (in.Skip(kHeaderSize); !in.GetRemainingBytes().empty() && !timeLimit.IsExpired();) {
    const uint64_t size = uint64_t{in.ReadU32()} * 2;
    const uint16_t function = in.ReadU16();
    if (function == kEnd) break;
    if (size < kRecordHeadSize) return false;
    const LittleEndianReader arguments(in.ReadBytes(size - kRecordHeadSize));
    if (in.HasReadPastEnd() || !reader.Play(function, arguments)) return false;
  }
  return !in.HasReadPastEnd();
}

}  // namespace desk::metafile
