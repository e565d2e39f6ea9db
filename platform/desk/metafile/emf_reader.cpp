// Reads enhanced metafiles (EMF). They consist of records. The first record is the header. Each record
// contains:
//
//   type       4 bytes
//   size       4 bytes; the length of the whole record in bytes
//   arguments  text and bitmaps are referenced by their offset from the start of the record
#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/metafile/player.h"
#include "platform/desk/qt_interop.h"

namespace desk::metafile {
namespace {

using platform::LittleEndianReader;

// Entries without a value continue from the one before, so kPolygons is 8 and kSetWindowExtent is
// 9. Inserting an entry renumbers those behind it up to the next explicit value. `DrawPoints`,
// `DrawText` and `DrawBitmap` also compare types by range, so the order matters.
enum Type : uint32_t {
  kCurves = 2,
  kPolygon,
  kPolyline,
  kCurvesTo,
  kLinesTo,
  kPolylines,
  kPolygons,
  kSetWindowExtent,
  kSetWindowOrigin,
  kSetViewportExtent,
  kSetViewportOrigin,
  kEnd = 14,
  kSetPixel,
  kSetMapMode = 17,
  kSetBackgroundMode,
  kSetFillMode,
  kSetMix,
  kSetTextAlign = 22,
  kSetTextColor = 24,
  kSetBackground,
  kOffsetClip,
  kMoveTo,
  kKeepClip,
  kExcludeClip,
  kIntersectClip,
  kScaleViewport,
  kScaleWindow,
  kSave,
  kRestore,
  kSetWorld,
  kModifyWorld,
  kSelect,
  kCreatePen,
  kCreateBrush,
  kDelete,
  kAngleArc,
  kEllipse,
  kRectangle,
  kRoundRectangle,
  kArc,
  kChord,
  kPie,
  kLineTo = 54,
  kArcTo,
  kFigures,
  kSetArcDirection,
  kBeginPath = 59,
  kEndPath,
  kCloseFigure,
  kFillPath,
  kStrokeAndFillPath,
  kStrokePath,
  kClipToPath = 67,
  kAbortPath,
  kFillRegion = 71,
  kFrameRegion,
  kPaintRegion = 74,
  kSelectClip,
  kBlit,
  kStretch,
  kMaskedBlit,
  kSkewedBlit,
  kBitsToDevice,
  kStretchBits,
  kCreateFont,
  kByteText,
  kWideText,
  // These types correspond to kFigures and to the types from kCurves to kPolygons, but have 16-bit
  // coordinates.
  kShortCurves,
  kShortPolygons = 91,
  kShortFigures,
  kCreateMonoBrush,
  kCreatePatternBrush,
  kCreateExtendedPen,
  kByteTexts,
  kWideTexts,
  kSmallText = 108,
  kBlend = 114,
  kTransparentBlit = 116,
  kGradient = 118,
};

constexpr size_t kRecordHeadSize = 8;
constexpr size_t kBoundsSize = 16;
// Limits the memory that a file can use up by creating objects. `HandleObject` drops any further
// ones.
constexpr size_t kMaxObjects = 1 << 16;
constexpr uint32_t kOpaqueMode = 2, kWindingMode = 2, kClockwise = 2;
constexpr uint32_t kGlyphNumbers = 0x10, kNoBox = 0x100, kSmallCharacters = 0x200, kTwoWayAdvances = 0x2000;
constexpr int kMinBoldWeight = 600;

// Braces guarantee that the values are read from left to right. With parentheses, the compiler
// could call the read functions in any order and swap x and y. `ReadRect` and `ReadMatrix` depend
// on this too.
PointF ReadPoint(LittleEndianReader& in) {
  return ZPOINT{in.ReadI32(), in.ReadI32()};
}

RectF ReadRect(LittleEndianReader& in) {
  return ZRECT{in.ReadI32(), in.ReadI32(), in.ReadI32(), in.ReadI32()};
}

RectF MakeRect(PointF corner, PointF size) {
  return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

// `count` comes from the file, so it only selects a slice of the record, and the slice limits how
// many points are created. It has 64 bits because 0x20000001 * 8 would wrap around to 8 in 32
// bits.
std::vector<PointF> ReadPoints(LittleEndianReader& in, uint64_t count, bool isShort) {
  std::vector<PointF> points;
  for (LittleEndianReader list(in.ReadBytes(count * (isShort ? 4 : 8))); !list.GetRemainingBytes().empty();)
    points.push_back(isShort ? PointF(ZPOINT{list.ReadI16(), list.ReadI16()}) : ReadPoint(list));
  return points;
}

QTransform ReadMatrix(LittleEndianReader& in) {
  const QTransform matrix{in.ReadF32(), in.ReadF32(), in.ReadF32(), in.ReadF32(), in.ReadF32(), in.ReadF32()};
  // An infinity or a NaN in any of the six values makes this sum infinite or NaN as well, so one
  // test covers them all. Such a matrix is replaced by the identity.
  return std::isfinite(matrix.determinant() + matrix.dx() + matrix.dy()) ? matrix : QTransform();
}

QPointF ReadScaledExtent(QPointF extent, LittleEndianReader& in) {
  // Multiplier and divisor alternate, first for x and then for y: an extent of 1000 with 1 and 2
  // becomes 500.
  const double x = in.ReadI32(), xBy = in.ReadI32(), y = in.ReadI32(), yBy = in.ReadI32();
  return {extent.x() * x / xBy, extent.y() * y / yBy};
}

// Reads a region, which consists of a 32-byte header and a list of rectangles.
Path ReadRegion(std::string_view bytes) {
  Path path;
  // With the winding rule, overlapping rectangles are united. With the alternating rule, their
  // overlap would become a hole.
  path.winding = true;
  LittleEndianReader in(bytes);
  for (in.Skip(32); in.GetRemainingBytes().size() >= kBoundsSize;) path.AddRect(ReadRect(in));
  return path;
}

// Numbers 0 to 5 are brushes, 6 to 8 are pens, and 10 to 14, 16 and 17 are fonts, of which 10, 11
// and 16 are monospaced. The others, including 9 and the palette, yield a default `Object`, which
// is also what `Find` returns for an unknown number.
Object GetStockObject(uint32_t number) {
  constexpr ZCOLOR kBrushes[] = {kWhite, 0xC0C0C0, 0x808080, 0x404040, kBlack, kNoColor};
  constexpr ZCOLOR kPens[] = {kWhite, kBlack, kNoColor};
  constexpr uint32_t kFirstPen = 6, kFirstFont = 10, kPalette = 15, kLastFont = 17;
  if (number < kFirstPen) return LogicalBrush{{kBrushes[number]}};
  if (number < kFirstPen + std::size(kPens)) return LogicalPen{{kPens[number - kFirstPen], 0}};
  if (number < kFirstFont || number == kPalette || number > kLastFont) return {};
  const bool fixed = number <= kFirstFont + 1 || number == kPalette + 1;
  return LogicalFont{.spec = {.face = fixed ? "Courier New" : "Arial"}};
}

LogicalFont ReadFont(LittleEndianReader& in) {
  LogicalFont font;
  font.height = in.ReadI32();
  font.width = in.ReadI32();
  font.escapement = in.ReadI32();
  font.spec.bold = in.Skip(4).ReadI32() >= kMinBoldWeight;
  font.ReadStyle(in);
  // The name has at most 32 UTF-16 units and ends at the first null. Without a null, `find`
  // returns `npos`, and the whole field is used. `ReadStyle` must leave the reader exactly at the
  // start of the name.
  const std::u32string name = platform::Decode(in.GetRemainingBytes().substr(0, 64), platform::kUtf16);
  font.spec.face = platform::Transliterate(name.substr(0, name.find(U'\0')));
  return font;
}

// Reads the pixels again, this time with their opacity, which is stored in the fourth byte. `DecodeBitmap`
// ignores the opacity, because the bitmap header doesn't indicate it. The stored colors are premultiplied by
// the opacity, so they are converted back.
void ApplyStoredOpacity(platform::Raster* raster, const platform::BitmapHeader& header,
                        std::string_view bits) {
  if (header.depth != 32 || bits.size() / 4 < raster->pixels.size()) return;
  for (size_t i = 0; i < raster->pixels.size(); ++i) {
    // The raster starts with the top row, but the bits can start with the bottom row. In such a
    // bitmap with 2 columns and 3 rows, i = 0 reads row 2, at byte 16. Rows of 32-bit pixels have
    // no padding, so the offset is a simple product.
    const size_t row = header.topDown ? i / header.width : header.height - 1 - i / header.width;
    raster->pixels[i] = qUnpremultiply(
        LittleEndianReader(bits.substr(4 * (row * header.width + i % header.width))).ReadU32());
  }
}

// Executes the records one after the other. `Play` sets `record_` and `in_`, from which the other
// functions take their arguments. Created objects stay in `objects_` until the file deletes or
// replaces them, while `player_` holds the attributes and does the drawing.
class Reader {
 public:
  Reader(ZDC surface, const RectF& area, const Device& device, const TimeLimit& timeLimit)
      : player_(surface, area, device, timeLimit) {}

  // Executes a record. Returns false if the record is too short.
  bool Play(Type type, std::string_view record) {
    record_ = record;
    in_ = LittleEndianReader(record.substr(kRecordHeadSize));
    // The first function that knows the type handles the record, and `||` skips the rest. A
    // function that returns false must leave `in_` where it was, or the next one would read the
    // wrong arguments. A type that none of them knows has no effect, and playback continues.
    SetAttribute(type) || SetMapping(type) || SetClip(type) || HandleObject(type) || DrawPoints(type) ||
        DrawShape(type) || HandlePath(type) || DrawText(type) || DrawBitmap(type);
    return !in_.HasReadPastEnd();
  }

 private:
  struct Bitmap {
    std::string_view headerAndTable, bits;
  };

  // Reports whether at least `count` bytes of arguments are left. If not, `Play` reports that the record is
  // too short, and drawing ends.
  bool HasArguments(size_t count) {
    // If the first test fails, `Skip` runs past the end on purpose. This sets the flag that `Play`
    // checks, and makes the second test false as well.
    return in_.GetRemainingBytes().size() >= count || !in_.Skip(count).HasReadPastEnd();
  }

  std::string_view ReadBytesAt(uint64_t offset, uint64_t count) {
    LittleEndianReader part(record_);
    const std::string_view bytes = part.Skip(offset).ReadBytes(count);
    // Passes the failure on to `in_`. It has fewer bytes left than the whole record, so this skip
    // runs past its end. If the size is 0, the offset doesn't matter, so that a record without
    // text or a bitmap remains valid.
    if (part.HasReadPastEnd() && count > 0) in_.Skip(record_.size());
    return bytes;
  }

  Bitmap ReadBitmap() {
    const uint32_t headerAt = in_.ReadU32(), headerSize = in_.ReadU32(), bitsAt = in_.ReadU32(),
                   bitsSize = in_.ReadU32();
    return {ReadBytesAt(headerAt, headerSize), ReadBytesAt(bitsAt, bitsSize)};
  }

  std::optional<platform::Raster> Decode(const Bitmap& bitmap) {
    return player_.DecodeBitmap(bitmap.headerAndTable, bitmap.bits);
  }

  // Executes records that change attributes. Returns false if this is another kind of record. The functions
  // below do the same for their kinds of records.
  bool SetAttribute(Type type) {
    switch (type) {
      case kSetBackground:
        state_.background = DecodeColor(in_.ReadU32());
        break;
      case kSetTextColor:
        state_.textColor = DecodeColor(in_.ReadU32());
        break;
      case kSetBackgroundMode:
        state_.opaque = in_.ReadU32() == kOpaqueMode;
        break;
      case kSetFillMode:
        state_.winding = in_.ReadU32() == kWindingMode;
        break;
      case kSetMix:
        state_.mixMode = in_.ReadU32();
        break;
      case kSetTextAlign:
        state_.textAlign = in_.ReadU32();
        break;
      case kSetArcDirection:
        state_.clockwise = in_.ReadU32() == kClockwise;
        break;
      case kSave:
        player_.Save();
        break;
      case kRestore:
        player_.Restore(in_.ReadI32());
        break;
      default:
        return false;
    }
    return true;
  }

  bool SetMapping(Type type) {
    enum Modification { kIdentity = 1, kBefore, kAfter, kReplace };
    switch (type) {
      case kSetMapMode:
        player_.SetMapMode(in_.ReadU32());
        break;
      case kSetWindowExtent:
        player_.SetWindowExtent(ToQt(ReadPoint(in_)));
        break;
      case kSetViewportExtent:
        player_.SetViewportExtent(ToQt(ReadPoint(in_)));
        break;
      case kSetWindowOrigin:
        state_.windowOrigin = ToQt(ReadPoint(in_));
        break;
      case kSetViewportOrigin:
        state_.viewportOrigin = ToQt(ReadPoint(in_));
        break;
      case kScaleWindow:
        player_.SetWindowExtent(ReadScaledExtent(state_.windowExtent, in_));
        break;
      case kScaleViewport:
        player_.SetViewportExtent(ReadScaledExtent(state_.viewportExtent, in_));
        break;
      case kSetWorld:
        state_.world = ReadMatrix(in_);
        break;
      case kModifyWorld: {
        const QTransform matrix = ReadMatrix(in_);
        const uint32_t how = in_.ReadU32();
        if (how == kIdentity) state_.world.reset();
        // Qt applies the left factor first, so here the new matrix acts before the existing
        // transformation, and with `*=` after it. Other values of `how` change nothing.
        if (how == kBefore) state_.world = matrix * state_.world;
        if (how == kAfter) state_.world *= matrix;
        if (how == kReplace) state_.world = matrix;
        break;
      }
      default:
        return false;
    }
    return true;
  }

  bool SetClip(Type type) {
    switch (type) {
      case kOffsetClip:
        player_.OffsetClip(ReadPoint(in_));
        break;
      case kKeepClip:
        player_.MakeClipPermanent();
        break;
      case kExcludeClip:
        player_.ExcludeClip(ReadRect(in_));
        break;
      case kIntersectClip:
        player_.IntersectClip(ReadRect(in_));
        break;
      case kClipToPath:
        player_.ClipToPath(static_cast<Combine>(in_.ReadU32()));
        break;
      case kSelectClip: {
        const uint32_t size = in_.ReadU32();
        const auto how = static_cast<Combine>(in_.ReadU32());
        // Without a region, the clip is reset whatever `how` contains, instead of being combined
        // with an empty area.
        if (size == 0)
          player_.ResetClip();
        else
          player_.CombineDeviceClip(ReadRegion(in_.ReadBytes(size)), how);
        break;
      }
      default:
        return false;
    }
    return true;
  }

  bool HandleObject(Type type) {
    if (type == kSelect) return player_.Select(Find(in_.ReadU32())), true;
    if (type == kDelete) return objects_.erase(in_.ReadU32()), true;
    // Records that create an object start with its number, which must be read before `ReadObject`
    // is called. If the record turns out to be of another kind, `in_` goes back to the start, so
    // that the functions after this one find their arguments.
    const LittleEndianReader start = in_;
    const uint32_t number = in_.ReadU32();
    std::optional<Object> object = ReadObject(type);
    if (!object) return in_ = start, false;
    // If the table is full, the object is dropped, but the record still counts as handled.
    // Otherwise, the object replaces any earlier one with the same number.
    if (objects_.size() < kMaxObjects) objects_[number] = std::move(*object);
    return true;
  }

  std::optional<Object> ReadObject(Type type) {
    switch (type) {
      case kCreatePen: {
        // Function arguments can be evaluated in any order, so a call may contain only one read.
        // The values before it are stored in variables first. The width is stored as a point, of
        // which only x is used.
        const uint32_t style = in_.ReadU32();
        const double width = ReadPoint(in_).x;
        return LogicalPen::FromStyle(style, width, in_.ReadU32());
      }
      case kCreateExtendedPen: {
        constexpr uint32_t kGeometric = 0x10000, kNullBrush = 1;
        const uint32_t style = in_.Skip(16).ReadU32(), width = in_.ReadU32(), brush = in_.ReadU32(),
                       color = in_.ReadU32();
        if (brush == kNullBrush) return LogicalPen{Pen{}};
        // Only a pen with the geometric flag keeps its width: style 0x10002 with width 5 gives 5,
        // but style 2 gives 0.
        return LogicalPen::FromStyle(style, style & kGeometric ? width : 0, color);
      }
      case kCreateBrush: {
        const uint32_t style = in_.ReadU32(), color = in_.ReadU32();
        return LogicalBrush::FromStyle(style, color, in_.ReadU32());
      }
      case kCreateMonoBrush:
      case kCreatePatternBrush: {
        in_.Skip(4);
        const Bitmap bitmap = ReadBitmap();
        if (type == kCreatePatternBrush) return Player::MakePatternBrush(Decode(bitmap), false);
        // This kind of bitmap is stored without its color table, so add one that contains black and white.
        std::string header(bitmap.headerAndTable.substr(0, 40));
        platform::AppendLittleEndian<uint32_t>(&header, {kBlack, kWhite});
        return Player::MakePatternBrush(Decode({header, bitmap.bits}), true);
      }
      case kCreateFont:
        return ReadFont(in_);
      default:
        return std::nullopt;
    }
  }

  Object Find(uint32_t number) const {
    constexpr uint32_t kStock = 0x80000000;
    // The highest bit marks a stock object: 0x80000007 is number 7, the black pen.
    if (number & kStock) return GetStockObject(number & ~kStock);
    const auto found = objects_.find(number);
    return found == objects_.end() ? Object() : found->second;
  }

  bool DrawPoints(Type type) {
    const bool isShort = type >= kShortCurves && type <= kShortFigures;
    // Converts the type to the one with 32-bit coordinates: kShortPolygons is 91, and 91 - 85 + 2
    // is 8, which is kPolygons. kShortFigures needs its own case because kFigures doesn't directly
    // follow kPolygons.
    if (isShort) type = type == kShortFigures ? kFigures : static_cast<Type>(type - kShortCurves + kCurves);
    if (type != kFigures && (type < kCurves || type > kPolygons)) return false;
    const uint32_t count = in_.Skip(kBoundsSize).ReadU32();
    if (type == kPolylines || type == kPolygons) {
      Path path;
      // The lengths of all the lines or polygons come first, followed by all their points.
      // `counts` takes the complete list of lengths out of `in_`, so that the loop body can read
      // the points from there.
      for (LittleEndianReader counts(in_.Skip(4).ReadBytes(uint64_t{4} * count));
           !counts.GetRemainingBytes().empty();) {
        const std::vector<PointF> points = ReadPoints(in_, counts.ReadU32(), isShort);
        if (type == kPolylines)
          player_.DrawLines(points);
        else
          path.AddPolygon(points);
      }
      // All polygons form a single path, so that the fill mode applies where they overlap. If the
      // points end too early, none of the polygons is drawn.
      if (!in_.HasReadPastEnd()) player_.DrawShape(std::move(path));
      return true;
    }
    const std::vector<PointF> points = ReadPoints(in_, count, isShort);
    if (points.empty()) return true;
    if (type == kCurves) player_.DrawCurves(points);
    if (type == kPolygon) player_.DrawShape(Path().AddPolygon(points));
    if (type == kPolyline) player_.DrawLines(points);
    if (type == kCurvesTo) player_.CurvesTo(points);
    if (type == kLinesTo) player_.LinesTo(points);
    if (type == kFigures) DrawFigures(points, in_.ReadBytes(count));
    return true;
  }

  // `kinds` contains one byte for each point, and must not be longer than `points`. A curve takes
  // up three entries; if fewer are left, lines are drawn to its points instead. A figure that
  // doesn't begin with kMove starts at the current position.
  void DrawFigures(std::span<const PointF> points, std::string_view kinds) {
    constexpr char kCloses = 1, kCurve = 4, kMove = 6;
    PointF start = state_.position;
    for (size_t i = 0; i < kinds.size(); ++i) {
      const char kind = kinds[i] & ~kCloses;
      if (kind == kMove) {
        player_.MoveTo(start = points[i]);
      } else if (kind == kCurve && i + 3 <= kinds.size()) {
        player_.CurvesTo(points.subspan(i, 3));
        // Moves to the third point of the curve, so that the closing flag below is read from the
        // last of its three bytes.
        i += 2;
      } else {
        player_.LinesTo(points.subspan(i, 1));
      }
      if (kinds[i] & kCloses) {
        player_.LinesTo({&start, 1});
        player_.CloseFigure();
      }
    }
  }

  bool DrawShape(Type type) {
    switch (type) {
      case kMoveTo:
        player_.MoveTo(ReadPoint(in_));
        break;
      case kLineTo:
        // The read is part of the call, so the size must be tested beforehand. Otherwise, a line
        // to a point from past the end of the record could be drawn.
        if (HasArguments(8)) player_.LinesTo({{ReadPoint(in_)}});
        break;
      case kEllipse:
        if (HasArguments(16)) player_.DrawEllipse(ReadRect(in_));
        break;
      case kRectangle:
      case kRoundRectangle: {
        const RectF box = ReadRect(in_);
        const PointF corner = type == kRectangle ? PointF() : ReadPoint(in_);
        if (!in_.HasReadPastEnd()) player_.DrawRectangle(box, corner);
        break;
      }
      case kArc:
      case kChord:
      case kPie:
      case kArcTo:
        if (HasArguments(32)) DrawArc(type);
        break;
      case kAngleArc: {
        const PointF center = ReadPoint(in_);
        const double radius = in_.ReadU32(), start = in_.ReadF32(), sweep = in_.ReadF32();
        if (!in_.HasReadPastEnd()) player_.AngleArcTo(center, radius, start, sweep);
        break;
      }
      case kSetPixel:
        if (HasArguments(12)) {
          const PointF point = ReadPoint(in_);
          player_.DrawPixel(point, DecodeColor(in_.ReadU32()));
        }
        break;
      case kFillRegion:
      case kFrameRegion:
      case kPaintRegion:
        DrawRegion(type);
        break;
      case kGradient:
        DrawGradient();
        break;
      default:
        return false;
    }
    return true;
  }

  void DrawArc(Type type) {
    const RectF box = ReadRect(in_);
    const PointF from = ReadPoint(in_), to = ReadPoint(in_);
    if (type == kArcTo) return player_.ArcTo(box, from, to);
    player_.DrawArc(type == kArc     ? ArcKind::kOpen
                    : type == kChord ? ArcKind::kChord
                                     : ArcKind::kPie,
                    box, from, to);
  }

  void DrawRegion(Type type) {
    const uint32_t size = in_.Skip(kBoundsSize).ReadU32();
    // kPaintRegion uses the selected brush and contains no object number, so nothing may be read
    // for it here. The region comes last in all three types.
    const Object object = type == kPaintRegion ? state_.brush : Find(in_.ReadU32());
    const double thickness = type == kFrameRegion ? ReadPoint(in_).x : 0;
    const Path region = ReadRegion(in_.ReadBytes(size));
    // If the number doesn't belong to a brush, nothing is drawn.
    if (const auto* brush = std::get_if<LogicalBrush>(&object)) {
      if (type == kFrameRegion)
        player_.DrawFrame(region, *brush, thickness);
      else
        player_.FillArea(region, *brush);
    }
  }

  // Draws areas with a color gradient. In a rectangle, the color changes from that of the first corner to
  // that of the second. A triangle only has the color of its first corner.
  void DrawGradient() {
    enum Mode { kSideways, kDownwards, kTriangles };
    constexpr int kShades = 256;
    const uint32_t cornerCount = in_.Skip(kBoundsSize).ReadU32(), count = in_.ReadU32(), mode = in_.ReadU32();
    std::vector<std::pair<PointF, QColor>> corners;
    // Each corner has 16 bytes: a point, three color channels of 16 bits, and 2 bytes that the
    // loop skips. Only the upper byte of a channel is used, so 0xFF00 gives 255.
    for (LittleEndianReader list(in_.ReadBytes(uint64_t{16} * cornerCount));
         !list.GetRemainingBytes().empty(); list.Skip(2))
      corners.push_back(
          {ReadPoint(list), QColor{list.ReadU16() >> 8, list.ReadU16() >> 8, list.ReadU16() >> 8}});
    for (uint32_t i = 0; i < count; ++i) {
      const uint32_t first = in_.ReadU32(), second = in_.ReadU32(),
                     third = mode == kTriangles ? in_.ReadU32() : 0;
      // For rectangles, `third` is 0, which passes the test whenever the other two do. An index
      // outside the list ends the drawing. Testing for the end also stops the loop early if
      // `count` is much larger than the data.
      if (in_.HasReadPastEnd() || std::max({first, second, third}) >= corners.size()) return;
      const auto& [from, begin] = corners[first];
      const auto& [to, end] = corners[second];
      if (mode == kTriangles) {
        player_.FillArea(Path().AddPolygon({{from, to, corners[third].first}}), {{FromQt(begin)}});
        continue;
      }
      // This is a strip of 256 shades, one pixel thick, which `Draw` stretches over the rectangle.
      // From 100 to 200, step 51 gives 100 + 100 * 51 / 255 = 120. If the second corner is to the
      // left of the first or above it, the target is mirrored, so the gradient still starts at the
      // first corner.
      platform::Raster shades{mode == kSideways ? kShades : 1, mode == kSideways ? 1 : kShades};
      for (int step = 0; step < kShades; ++step) {
        const auto mixed = [&](int a, int b) { return a + (b - a) * step / (kShades - 1); };
        shades.pixels.push_back(qRgb(mixed(begin.red(), end.red()), mixed(begin.green(), end.green()),
                                     mixed(begin.blue(), end.blue())));
      }
      player_.Draw({{from.x, from.y, to.x, to.y}}, std::move(shades));
    }
  }

  bool HandlePath(Type type) {
    switch (type) {
      case kBeginPath:
        player_.BeginPath();
        break;
      case kEndPath:
        player_.EndPath();
        break;
      case kCloseFigure:
        player_.CloseFigure();
        break;
      case kAbortPath:
        player_.DiscardPath();
        break;
      case kFillPath:
        player_.FillPath();
        break;
      case kStrokePath:
        player_.StrokePath();
        break;
      case kStrokeAndFillPath:
        player_.StrokeAndFillPath();
        break;
      default:
        return false;
    }
    return true;
  }

  bool DrawText(Type type) {
    constexpr size_t kModeAndScales = 12;
    // In this record, the text directly follows the other arguments instead of being referenced by
    // an offset, so the optional box must be read exactly when it is present.
    if (type == kSmallText) {
      TextRun run{ReadPoint(in_)};
      const uint64_t length = in_.ReadU32();
      run.options = in_.ReadU32();
      in_.Skip(kModeAndScales);
      if (!(run.options & kNoBox)) run.box = ReadRect(in_);
      const bool wide = !(run.options & kSmallCharacters);
      DrawRun(run, in_.ReadBytes(wide ? 2 * length : length), wide, {});
      return true;
    }
    if (type != kByteText && type != kWideText && type != kByteTexts && type != kWideTexts) return false;
    in_.Skip(kBoundsSize + kModeAndScales);
    const bool wide = type == kWideText || type == kWideTexts;
    // `count` can be in the billions, so the loop also ends at the first read past the end.
    for (uint32_t count = type >= kByteTexts ? in_.ReadU32() : 1; count > 0 && !in_.HasReadPastEnd();
         --count) {
      TextRun run{ReadPoint(in_)};
      const uint64_t length = in_.ReadU32(), textAt = in_.ReadU32();
      run.options = in_.ReadU32();
      if (!(run.options & kNoBox)) run.box = ReadRect(in_);
      const uint32_t advancesAt = in_.ReadU32();
      const size_t step = run.options & kTwoWayAdvances ? 8 : 4;
      std::vector<double> advances;
      // An offset of 0 means that there are no advances. With kTwoWayAdvances, each entry is a
      // pair, of which only x is used. Because this is a separate reader, a list that is cut off
      // doesn't make the record invalid, unlike text that `ReadBytesAt` can't read.
      for (LittleEndianReader list(
               advancesAt ? LittleEndianReader(record_).Skip(advancesAt).ReadBytes(length * step) : "");
           !list.GetRemainingBytes().empty(); list.Skip(step - 4))
        advances.push_back(list.ReadI32());
      DrawRun(run, ReadBytesAt(textAt, wide ? 2 * length : length), wide, advances);
    }
    return true;
  }

  void DrawRun(TextRun run, std::string_view bytes, bool wide, std::span<const double> advances) {
    // The text is read before this function is entered, so this test also catches a failure in
    // `ReadBytesAt`.
    if (in_.HasReadPastEnd()) return;
    if (run.options & kNoBox) run.options &= ~(TextRun::kFillsBox | TextRun::kClipsToBox);
    if (!wide) return player_.Text(std::move(run), bytes, advances);
    run.text = platform::Decode(bytes, platform::kUtf16);
    // The text consists of glyph numbers, which depend on the font that was used when the file was created.
    // In most fonts, the glyphs for the ASCII characters from the space to the tilde are numbered
    // consecutively from 3.
    constexpr char32_t kBlankGlyph = 3, kTildeGlyph = 97;
    // For example, glyph 36 becomes 36 - 3 + 32 = 65, the letter A. Glyphs outside the range
    // become question marks.
    if (run.options & kGlyphNumbers)
      for (char32_t& code : run.text)
        code = code >= kBlankGlyph && code <= kTildeGlyph ? code - kBlankGlyph + ' ' : U'?';
    // The file stores one advance for each UTF-16 unit, but `run.text` has one element for each
    // character. A character that needs two units makes the lengths differ. The advances are then
    // dropped, because they would belong to the wrong characters.
    if (advances.size() == run.text.size()) run.advances.assign(advances.begin(), advances.end());
    player_.Text(run);
  }

  bool DrawBitmap(Type type) {
    if ((type < kBlit || type > kStretchBits) && type != kBlend && type != kTransparentBlit) return false;
    in_.Skip(kBoundsSize);
    if (type == kBitsToDevice || type == kStretchBits)
      DrawBits(type);
    else
      DrawBlit(type);
    return true;
  }

  void DrawBits(Type type) {
    const PointF corner = ReadPoint(in_), sourceCorner = ReadPoint(in_), sourceSize = ReadPoint(in_);
    const Bitmap bitmap = ReadBitmap();
    // kBitsToDevice doesn't scale, so the target has the size of the source. kStretchBits replaces
    // this with its own target size, which is its last argument.
    Blit blit{MakeRect(corner, sourceSize), MakeRect(sourceCorner, sourceSize)};
    if (type == kStretchBits) {
      blit.operation = in_.Skip(4).ReadU32();
      blit.target = MakeRect(corner, ReadPoint(in_));
    }
    blit.AdjustSourceToRowOrder(bitmap.headerAndTable);
    if (!in_.HasReadPastEnd()) player_.Draw(blit, Decode(bitmap));
  }

  void DrawBlit(Type type) {
    constexpr size_t kSourceLooks = 32;  // size of the source bitmap's transform, background color and color
                                         // table type, which are skipped
    Blit blit;
    const PointF corner = ReadPoint(in_);
    PointF size = ReadPoint(in_), sourceCorner;
    // Depending on the type, this is the raster operation, the blending options or the transparent color.
    uint32_t word = Blit::kCopy;
    if (type == kSkewedBlit) {
      // Here, `size` isn't a size but the second corner of a parallelogram, and `below` is the
      // third. The matrix maps the unit square to it: corners (10, 10), (110, 10) and (10, 60)
      // give the columns of 100 and 50 units, moved by (10, 10). `Draw` applies it after `target`,
      // which is therefore the unit square.
      const PointF below = ReadPoint(in_);
      blit.placement = {size.x - corner.x,  size.y - corner.y, below.x - corner.x,
                        below.y - corner.y, corner.x,          corner.y};
      blit.target = {0, 0, 1, 1};
      sourceCorner = ReadPoint(in_);
      size = ReadPoint(in_);
    } else {
      blit.target = MakeRect(corner, size);
      word = in_.ReadU32();
      sourceCorner = ReadPoint(in_);
    }
    in_.Skip(kSourceLooks);
    const Bitmap bitmap = ReadBitmap();
    // These types store the size of the source after the location of the bitmap, so it can only be
    // read now. The others use the size from above without its sign, so that a negative size
    // mirrors the target but not the source as well.
    const bool stretches = type == kStretch || type == kBlend || type == kTransparentBlit;
    blit.source =
        MakeRect(sourceCorner, stretches ? ReadPoint(in_) : PointF(std::abs(size.x), std::abs(size.y)));
    if (type == kBlit || type == kStretch) blit.operation = word;
    if (in_.HasReadPastEnd()) return;

    // If there is no usable bitmap, `Draw` is still called, because operations such as kBrush
    // don't need one.
    std::optional<platform::Raster> raster = Decode(bitmap);
    if (raster && type == kBlend) {
      // The pixel's own opacity must be restored before it is multiplied by the overall opacity in
      // bits 16 to 23 of `word`. With an overall value of 128, a pixel with 255 gets 255 * 128 /
      // 255 = 128.
      constexpr uint32_t kOwnOpacity = 1 << 24;
      if (word & kOwnOpacity)
        ApplyStoredOpacity(&*raster, *platform::ReadBitmapHeader(bitmap.headerAndTable), bitmap.bits);
      for (uint32_t& pixel : raster->pixels)
        pixel = (pixel >> 24) * (word >> 16 & 0xFF) / 255 << 24 | (pixel & 0xFFFFFF);
    }
    if (raster && type == kTransparentBlit)
      std::ranges::replace(raster->pixels, ToQColor(DecodeColor(word)).rgba(), 0u);
    if (raster && (type == kMaskedBlit || type == kSkewedBlit)) {
      // The mask is described after the source bitmap. It must be applied before `Draw` crops the
      // picture, because both are compared at full size.
      in_.Skip(12);
      ApplyMask(&*raster, ReadBitmap());
    }
    player_.Draw(blit, std::move(raster));
  }

  // Keeps only those pixels of the picture for which the mask contains a 1.
  void ApplyMask(platform::Raster* raster, const Bitmap& bitmap) {
    std::string header(bitmap.headerAndTable.substr(0, 40));
    platform::AppendLittleEndian<uint32_t>(&header, {kBlack, kWhite});
    const auto mask = Decode({header, bitmap.bits});
    // A mask that is missing or has a different size is ignored, and the whole picture is kept.
    if (!mask || mask->width != raster->width || mask->height != raster->height) return;
    for (size_t i = 0; i < mask->pixels.size(); ++i)
      if ((mask->pixels[i] & 0xFFFFFF) == 0) raster->pixels[i] = 0;
  }

  Player player_;
  // Refers to the `player_` of this object, so a copied `Reader` would still change the state of
  // the original.
  State& state_ = player_.state;
  std::map<uint32_t, Object> objects_;
  std::string_view record_;
  LittleEndianReader in_{{}};  // the arguments of the record
};

// Reads the properties of the device on which the metafile was created. The header contains the bounds in
// pixels, and the frame in hundredths of a millimeter. The size of the device starts at byte 72, in pixels
// and in millimeters.
Device ReadDevice(std::string_view bytes) {
  constexpr double kMillimetersPerInch = 25.4;
  LittleEndianReader in(bytes);
  const RectF bounds = ReadRect(in.Skip(kRecordHeadSize)), frame = ReadRect(in);
  const PointF pixels = ReadPoint(in.Skip(32)), millimeters = ReadPoint(in);
  QPointF perInch(kPixelsPerInch, kPixelsPerInch);
  // Without a usable device size, the default resolution applies. Otherwise, 1920 pixels on 480
  // millimeters are 4 per millimeter, or 101.6 per inch. The scale below is then 101.6 / 2540 =
  // 0.04, so a frame edge at 10000 is at pixel 400.
  if (pixels.x > 0 && pixels.y > 0 && millimeters.x > 0 && millimeters.y > 0)
    perInch = QPointF(pixels.x / millimeters.x, pixels.y / millimeters.y) * kMillimetersPerInch;
  const QPointF scale = perInch / (100 * kMillimetersPerInch);
  // Without a frame, the bounds are used. They are already in pixels, so they aren't scaled.
  if (frame.Width() == 0 || frame.Height() == 0)
    return {{bounds.left, bounds.top, bounds.right + 1, bounds.bottom + 1}, perInch};
  // The right and bottom edges are part of the frame, so add one pixel.
  return {{frame.left * scale.x(), frame.top * scale.y(), frame.right * scale.x() + 1,
           frame.bottom * scale.y() + 1},
          perInch};
}

}  // namespace

bool PlayEnhancedMetafile(ZDC surface, const RectF& area, std::string_view bytes,
                          const TimeLimit& timeLimit) {
  Reader reader(surface, area, ReadDevice(bytes), timeLimit);
  for (LittleEndianReader in(bytes); !in.GetRemainingBytes().empty() && !timeLimit.IsExpired();) {
    // This copy reads the type and the size, while `in` moves on by the whole record. The next
    // record is therefore found no matter how much of this one `Play` reads. Reaching the time
    // limit, or the end of the data without kEnd, still counts as success.
    LittleEndianReader head = in;
    const auto type = static_cast<Type>(head.ReadU32());
    const std::string_view record = in.ReadBytes(head.ReadU32());
    // The size includes the 8 bytes of type and size, so it can't be smaller. Rejecting such
    // records also prevents a size of 0 from repeating the same record until the time limit.
    if (record.size() < kRecordHeadSize || !reader.Play(type, record)) return false;
    if (type == kEnd) break;
  }
  return true;
}

}  // namespace desk::metafile
