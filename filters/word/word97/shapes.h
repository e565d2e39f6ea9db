// The drawing layer: shapes that are anchored in the text, or stand in it as pictures do. It is made of
// records, each with a head of 8 bytes (version and instance, type, length). A shape is a record of records:
//
//   its identifier | tables of properties: for each a number, a value | its place in its group | ...
#pragma once

#include "filters/word/model/tables.h"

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
  std::string_view data;  // as much of it as there is
};
ShapeRecord ReadShapeRecord(Cursor& in);

struct Shape {
  uint32_t identifier = 0;
  uint32_t picture = 0;          // from 1 on, in the store; 0 when it is none
  double width = 1, height = 1;  // of the whole picture, as shares of its group or of what is shown of it
  std::u16string lettering;      // drawn text
  bool isLine = false;           // a horizontal one across the page
  bool isPlaceholder = false;    // in the line, for the drawing that is anchored before it
  uint32_t fillColor = 0xA0A0A0;
};

// A shape's, or those of all shapes in a group; the first then stands for the group.
std::vector<Shape> ReadShapes(std::string_view records);

}  // namespace word::modern
