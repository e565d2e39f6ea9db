/*
 * Collects shapes from nested drawing records. ReadShapes walks the records in file order with its
 * own stack: a shape record adds a Shape, and the records after it fill in the latest one.
 * ReadShapeRecord splits off one record at a time, and ReadProperties interprets the property
 * tables, including the cropping that enlarges the shape's size factors.
 */
#include "filters/word/word97/drawing_shapes.h"

#include <algorithm>

namespace word::modern {
namespace {

struct Box {
  double width = 0, height = 0;
};

Box TakeBox(LittleEndianReader in) {
  const double left = in.ReadI32(), top = in.ReadI32(), right = in.ReadI32(), bottom = in.ReadI32();
  return {right - left, bottom - top};
}

// Returns the share of a side that remains after cropping it at both ends. The parameters are in 65536ths.
double ShareLeft(double first, double second) {
  constexpr double kWhole = 65536, kLeast = 0.01;
  // Cutting 16384 at both ends leaves 0.5, which doubles the factor. The lower limit prevents a
  // division by zero and keeps the enlargement to 100 times.
  return std::max(1 - (first + second) / kWhole, kLeast);
}

void ReadProperties(const ShapeRecord& table, Shape* shape) {
  enum : uint16_t {
    kNumberBits = 0x3FFF,
    kHasData = 0x8000,  // the value is the size of additional data, which follows the table
    kLettering = 0xC0,
    kFirstCut = 0x100,
    kPicture = 0x104,
    kFillColor = 0x181,
    kSwitches = 0x3BF,
    kDiagramSwitches = 0x53F
  };
  constexpr uint32_t kIsLine = 0x800, kStandsIn = 1, kRgb = 0xFFFFFF;
  constexpr size_t kEntrySize = 6;
  LittleEndianReader in(table.data), data(SliceAvailable(table.data, kEntrySize * table.instance));
  int32_t cuts[4] = {};  // top, bottom, left, right
  for (uint32_t i = 0; i < table.instance && !in.HasReadPastEnd(); ++i) {
    const uint16_t stored = in.ReadU16(), number = stored & kNumberBits;
    const uint32_t value = in.ReadU32();
    // Additional data is stored in the order of the entries, so it must be consumed even for
    // properties that are otherwise ignored.
    LittleEndianReader own(stored & kHasData ? data.ReadBytes(value) : "");
    if (number >= kFirstCut && number < kPicture) cuts[number - kFirstCut] = static_cast<int32_t>(value);
    if (number == kPicture) shape->picture = value;
    if (number == kFillColor && value <= kRgb) shape->fillColor = value;
    if (number == kSwitches) shape->isLine |= (value & kIsLine) != 0;
    if (number == kDiagramSwitches) shape->isPlaceholder |= (value & kStandsIn) != 0;
    if (number == kLettering)
      while (const char16_t character = own.ReadU16()) shape->lettering += std::max(character, u' ');
  }
  // Wait for the whole table, because both cuts of a side are needed together.
  shape->width /= ShareLeft(cuts[2], cuts[3]);
  shape->height /= ShareLeft(cuts[0], cuts[1]);
}

}  // namespace

ShapeRecord ReadShapeRecord(LittleEndianReader& in) {
  // The low 4 bits are the version, so 0x0032 gives instance 3.
  ShapeRecord record{static_cast<uint16_t>(in.ReadU16() >> 4), in.ReadU16(), {}};
  const uint32_t length = in.ReadU32();
  record.data = in.ReadBytes(std::min<size_t>(length, in.GetRemainingBytes().size()));
  return record;
}

std::vector<Shape> ReadShapes(std::string_view records) {
  std::vector<Shape> shapes;
  Box group;
  std::vector<std::string_view> open{records};  // unread bytes of the records that contain the current one
  while (!open.empty()) {
    LittleEndianReader in(open.back());
    open.pop_back();
    if (in.GetRemainingBytes().empty()) continue;
    const ShapeRecord record = ReadShapeRecord(in);
    // The rest of the container goes below the contents, so the contents are read first and the
    // siblings afterwards.
    open.push_back(in.GetRemainingBytes());
    if (record.type == ShapeRecord::kGroup || record.type == ShapeRecord::kShape) {
      if (record.type == ShapeRecord::kShape) shapes.emplace_back();
      open.push_back(record.data);
    } else if (record.type == ShapeRecord::kGroupBox && group.width == 0) {
      // The first group box with a width other than 0 sets the scale, and later ones don't replace
      // it.
      group = TakeBox(LittleEndianReader(record.data));
    } else if (shapes.empty()) {
      continue;
    } else if (record.type == ShapeRecord::kIdentifier) {
      shapes.back().identifier = LittleEndianReader(record.data).ReadU32();
    } else if (record.type == ShapeRecord::kProperties || record.type == ShapeRecord::kMoreProperties) {
      ReadProperties(record, &shapes.back());
    } else if (record.type == ShapeRecord::kPlaceInGroup && group.width > 0 && group.height > 0) {
      const Box box = TakeBox(LittleEndianReader(record.data));
      // A shape 500 wide in a group of 2000 gets 0.25. Multiplying keeps any cropping factor,
      // whichever record comes first.
      shapes.back().width *= std::clamp(box.width / group.width, 0.0, 1.0);
      shapes.back().height *= std::clamp(box.height / group.height, 0.0, 1.0);
    }
  }
  return shapes;
}

}  // namespace word::modern
