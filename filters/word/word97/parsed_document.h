// A document of Word 97 or later. It is a compound file with the streams "WordDocument" (header, text and
// property pages) and "0Table" or "1Table" (all other tables). It may also have the stream "Data" (pictures
// and long lists of modifiers).
#pragma once

#include "filters/word/model/document.h"
#include "filters/word/word97/drawing_shapes.h"

namespace word::modern {

constexpr size_t kMaxCells = 64;

class ParsedDocument97 final : public Document {
 public:
  // Logs a message and throws if the file is rejected.
  explicit ParsedDocument97(ImportedDocumentStream& out);

  // Returns the table and everything that follows it in the stream. This is necessary for the table of lists,
  // because its size doesn't include the levels of the lists.
  std::string_view GetTableAndRest(uint32_t number) const {
    return tableLocations_[number].size ? SliceAvailable(table_, tableLocations_[number].offset) : "";
  }
  void ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const override;
  void ApplyToCharacters(std::string_view modifiers, Chp* chp) const override;
  Border ReadBorder(LittleEndianReader& in) const override;
  const std::string* GetPictureStream() const override;
  std::optional<PictureFile> ReadPicture(const StoredPicture& stored) const override;
  std::u16string GetWordArtText(const StoredPicture& stored) const override;
  std::optional<std::u32string> ReadFormFieldText(uint32_t location) const override;

  struct AnchoredShapes {
    std::vector<Shape> shapes;
    int32_t width = 0, height = 0;  // size of all shapes together, in twips

    // Reports whether a shape in a header is a picture that belongs to the text. Word also stores watermarks
    // and backgrounds in headers, but they are higher.
    bool IsLogo(const Shape& shape) const {
      constexpr double kMaxHeight = 2 * 1440;
      return shape.picture && height * shape.height <= kMaxHeight;
    }
  };
  // Returns the shapes that are anchored at this character.
  AnchoredShapes GetShapesAt(uint32_t position) const;
  bool StartsPage(size_t sectionIndex) const override;
  // Reports whether the first page of the section has a header and footer of its own.
  bool HasTitlePage(size_t sectionIndex) const;
  std::vector<Range> GetTextBoxesAt(uint32_t position) const override;
  bool HasLogo(Range range) const override;
  // Returns an empty range if the shape has no text.
  Range GetText(const Shape& shape) const;
  std::optional<StoredPicture> GetShapePicture(const Shape& shape) const;

  bool hasEvenPages = false;  // whether even pages have headers and footers of their own

 private:
  void OnMissingStyle(uint16_t istd) const override;

  // Returns the value that the section sets with this one-byte modifier.
  uint8_t GetSectionProperty(size_t sectionIndex, uint16_t property, uint8_t defaultValue) const;
  void OpenStorage();
  // Returns std::nullopt if there is no such stream.
  std::optional<std::string> ReadStream(const char* name) const;
  std::string ReadRequiredStream(const char* name) const;
  void ReadHeader();
  void ReadPieces();
  Runs ReadRuns(uint32_t table, PageLayout layout) const;
  void ReadFonts();
  void ReadStyles(uint16_t tabWidth);
  void ReadAnchors();
  void ReadDrawings();
  // Reads a picture, given its entry in the picture store.
  std::optional<PictureFile> ReadStoredPicture(std::string_view pictureEntry) const;

  // These functions return false if they don't support the modifier.
  bool ModifyCharacters(uint16_t code, std::string_view operand, Chp* chp) const;
  bool ModifyParagraph(uint16_t code, std::string_view operand, Pap* pap) const;
  bool ModifyRow(uint16_t code, std::string_view operand, Tap* row) const;
  void ApplyModifiers(std::string_view modifiers, bool isInDataStream, Pap* pap, Tap* row) const;
  void LogUnknownModifier(uint16_t code) const;

  std::string main_, table_;
  std::optional<std::string> data_;
  PositionTable mainShapes_, headerShapes_;
  std::map<uint32_t, Range> textBoxes_;  // texts of the text boxes, by the identifier of their shape
  // The shapes of each drawing, by the identifier of the drawing's first shape. Anchors refer to this
  // identifier.
  std::map<uint32_t, std::vector<Shape>> drawings_;
  std::vector<std::string_view> pictureStore_;
};

}  // namespace word::modern
