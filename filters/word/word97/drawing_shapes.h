// The drawing layer. It contains shapes that are anchored in the text, or inline like pictures. The layer
// consists of records, each with a header of 8 bytes (version and instance, type, length). The record of a
// shape contains other records:
//
//   identifier | tables of properties, each with a number and a value | position in its group | ...
#pragma once

#include "filters/word/model/position_and_string_tables.h"

namespace word::modern {

struct ShapeRecord {
  enum Type : uint16_t {
    kAllDrawings = 0xF000,
    kPictureStore = 0xF001,
    kDrawing = 0xF002,
    kGroup = 0xF003,
    kShape = 0xF004,
    kStoreEntry = 0xF007,
    kGroupBox = 0xF009,
    kIdentifier = 0xF00A,
    kProperties = 0xF00B,
    kPlaceInGroup = 0xF00F,
    kMoreProperties = 0xF122,
  };

  uint16_t instance = 0, type = 0;
  std::string_view data;  // contents of the record, as far as they are in the file
};
ShapeRecord ReadShapeRecord(LittleEndianReader& in);

struct Shape {
  uint32_t identifier = 0;
  uint32_t picture = 0;  // number in the picture store, from 1 on; 0 if the shape isn't a picture
  // Factors that turn the size of the drawing into the size of the whole picture. They are less than 1 if the
  // shape fills only a part of its group, and greater than 1 if the picture is cropped.
  double width = 1, height = 1;
  std::u16string lettering;  // decorative text (WordArt)
  bool isLine = false;       // whether it is a horizontal line across the page
  // Whether the shape only reserves space in the line for the drawing that is anchored before it.
  bool isPlaceholder = false;
  uint32_t fillColor = 0xA0A0A0;
};

// Returns a single shape or all shapes of a group. The first shape of a group represents the whole group.
std::vector<Shape> ReadShapes(std::string_view records);

}  // namespace word::modern
