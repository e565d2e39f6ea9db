// Reads one document: keeps track of its nested groups, and processes each control word and each destination.
// A destination is a group with special content, such as a footnote.
//
// A function that reads a destination never reads the closing brace of its group. If it stops earlier, the
// rest of the group is read like ordinary content.
#pragma once

#include <map>
#include <set>

#include "filters/kit/word_processor_field_parser.h"
#include "filters/rtf/reading/document_prescan.h"
#include "filters/rtf/reading/embedded_object_importer.h"
#include "filters/rtf/reading/paragraph_and_table_importer.h"
#include "filters/rtf/reading/paragraph_builder.h"

namespace rtf::reading {

struct Options {
  bool readsOnlyStyles, definesStyles, readsPictures, keepsObjects, avoidsEmptyRecords;
};

class Parser {
 public:
  Parser(const flt::CFromFilter& out, const Options& options, platform::CFile& file);

  // Returns the result of the import. If the receiver (the next filter) returns a negative result, this
  // result is thrown.
  int32_t Parse(const std::string& path);

 private:
  // A check box or a drop-down list.
  struct Form {
    static constexpr int32_t kUntouched = 25;

    int32_t result = kUntouched, defaultResult = 0;
    std::vector<std::string> choices;
    CharacterState characters;
  };
  struct Field {
    std::string instruction;
    const Style* linkStyle = nullptr;
    std::optional<Form> form;
    bool isDone = false;
  };
  struct Object : EmbeddedObject {
    bool isDone = false;
  };
  enum class StyleKind { kParagraph, kCharacter };
  struct StyleEntry;

  // The state of a group, which nested groups inherit.
  struct Group {
    CharacterState characters;
    ParagraphState paragraph;
    std::shared_ptr<const Link> link;
    ParagraphBuilder* story = nullptr;
    std::string* collectedText = nullptr;  // if not null, text is added here in UTF-8 instead of to the story
    bool isMuted = false;                  // The text is ignored.
    bool isListText = false;               // The text is the number or bullet of a list item.
    bool isIndexEntry = false;  // The text is an index entry. If it is hidden, it appears only in the index.
    // The group belongs to a table cell, even if its paragraphs aren't marked as part of a table. Any tables
    // in the group are nested in this cell.
    bool isInCell = false;
    // For the content of a text box, the page break before the paragraph in which the box is anchored.
    std::optional<uint64_t> pageBreakBeforeBox;
    Field* field = nullptr;
    Object* object = nullptr;
    size_t objectsBeforeShape = 0;
    int64_t shapeWidth = 0, shapeHeight = 0;  // size of the shape, which is used for the picture in it
    bool isInShape = false;     // The group is part of a shape's definition, in which text is ignored.
    bool shapeIsMuted = false;  // The text around the shape is ignored, so the shape's own content is
                                // ignored, too.
    bool isLettering = false;   // The text is decorative (WordArt). Control characters separate its lines.
    bool isPreferredPicture = false;  // The picture is the preferred one of two versions.
  };

  // Defined in parser.cpp:
  Group& CurrentGroup() { return groups_.back(); }
  // Adds a state for the rest of the current group and returns it. Call `ReadRestOfGroup` afterwards, which
  // reads the rest of the group and removes the state.
  Group& EnterGroup();
  void ReadRestOfGroup();
  std::string CollectText();
  std::string CollectLatinText();
  void AddCollectedText(std::string_view text);
  void ProcessToken(const Token& token);
  void ProcessText(const Token& text);
  void AddCharacterRun(const CharacterRun& run);
  void ProcessWord(const Token& word);
  bool ApplyFormat(const Token& word, CharacterState& characters, ParagraphState& paragraph);
  bool ProcessBreak(const Token& token);
  void ProcessTableBreak(Word word);
  void ReadDestination(const Token& word);
  void SkipOptionalGroup(const Token& word);
  void ReadStyleSheetOnly();
  void BeginFirstRecord();
  bool IsContentVisible() {
    return !CurrentGroup().isMuted && !CurrentGroup().collectedText && !CurrentGroup().characters.isDeleted;
  }
  bool IsTextVisible();
  TextAttributes CurrentAttributes();
  ParagraphState CurrentParagraph();
  void AddText(std::string text);
  void Add(Item item);  // Adds an item with the current text attributes. Does nothing if the current group
                        // hides its content.
  void AddToStory(Item&& item);
  int32_t FinishImport(const std::string& sourcePath);
  void Log(uint32_t messageId, flt::Inserts inserts = {}) const;
  void LogUnknownWord(const Token& word);

  // Defined in style_sheet_parsing.cpp:
  void ReadStyleSheet();
  void ProcessStyleWord(const Token& word, StyleEntry& entry);
  Style* AddStyle(const StyleEntry& entry);
  void SendStyle(const Style& style, StyleKind kind) const;
  Style* FindStyle(int32_t number, StyleKind kind);
  // Reports whether exactly one paragraph of the main text has this style and contains text.
  bool IsStyleUsedOnce(std::string_view name) const;

  // Defined in note_and_field_parsing.cpp:
  bool ReadTextDestination(const Token& word);
  Blocks ReadStory();
  void ReadHeader(const Token& word);
  // Sends a header or footer. Does nothing if `blocks` is empty.
  void SendHeader(bool isHeader, const Blocks& blocks);
  void ReadFootnote();
  void ReadNote(std::string linkText, const TextAttributes& attributes);
  void ReadDocumentProperty(TFCODE code);
  void ReadBookmark();
  void ReadListText();
  void ReadUnicodeAlternative();
  void ReadField();
  void ReadFieldResult();
  void ReadForm();
  bool BeginField(Field& field);
  bool AddFormResult(const Form& form, std::string_view keyword);
  void LogFieldWithoutResult(std::string_view instruction);
  bool AddSymbol(const flt::FieldInstruction& instruction);

  // Defined in picture_and_object_parsing.cpp:
  bool ReadObjectDestination(const Token& word);
  void ReadPreferredPicture();
  void ReadPlacedPicture();
  void PlacePicture(Picture& picture);
  Group& EnterShape();
  Group& EnterShapeContent();
  void ReadEquation();
  void ReadTextBox(bool isWordArt);
  void ReadObject();
  void ApplyToObject(const Token& word);
  bool ReadObjectData();
  void ReadObjectResult();
  void FindPictureInResult(Object& object);
  bool PlaceObject(Object& object);

  const flt::CFromFilter& out_;
  const Options options_;
  Tokenizer tokens_;
  DocumentPrescan survey_;
  Fonts fonts_;
  FormattingParser formatter_;
  OutlineLevelConverter levels_;
  EmbeddedObjectImporter objects_;
  Receiver receiver_;
  RecordSender records_;
  ParagraphBuilder body_;

  std::vector<Group> groups_;  // Enough memory is reserved, so that references to groups remain valid.
  bool hasBegun_ = false;      // The first record has begun.
  size_t destinationDepth_ = 0;
  uint32_t tokenCount_ = 0;
  uint32_t nestedCellEnd_ = 0;    // `tokenCount_` at the end of the last nested cell
  uint32_t westernFontEnd_ = 0;   // `tokenCount_` at the last control word "loch"
  std::set<std::string> logged_;  // unknown words and skipped fields that have already been logged

  std::map<std::pair<int32_t, StyleKind>, Style> styles_;
  std::set<std::pair<std::string, StyleKind>> styleNames_;  // in uppercase
  // The first paragraph style of each outline number; empty if styles aren't imported.
  std::map<int32_t, Style*> headingStyles_;
  CharacterState plainCharacters_;
  ParagraphState plainParagraph_;
  flt::CFltPara normalParagraph_;

  std::string dropCap_;  // the large first letter of the next paragraph, which is a separate paragraph in RTF
  bool hasParagraphFormat_ = false;  // whether a format has been set since the end of the last paragraph
  // The position in the file of the section break before the current paragraph; 0 if there is none, or if the
  // section doesn't begin on a new page.
  uint64_t sectionBreak_ = 0;
  int32_t footnoteCount_ = 0, endnoteCount_ = 0, annotationCount_ = 0;
  std::optional<TextAttributes> noteMark_;
  std::string initials_;
  bool isInHeader_ = false;
  Blocks logoInHeader_, logoInFooter_;  // the first header and the first footer without text
  bool isPublished_ = false;  // whether the current bookmark marks text that is published to other Macintosh
                              // programs; such bookmarks are ignored
  // Number of pictures and text boxes that have been read so far. If this number increases while the
  // preferred version of an object is read, the object's replacement content is skipped.
  size_t objectCount_ = 0;
  bool skipsFallback_ = false;
  std::string shapeProperty_;
  // A Macintosh picture is used only if no other format follows, because few programs can display it.
  std::optional<Picture> macPicture_;
};

}  // namespace rtf::reading
