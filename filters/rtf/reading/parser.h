// The reading of one document: the stack of its groups, and what each word and destination does.
//
// A function that reads a destination stops before the closing brace of its group, at the latest: what it
// leaves is read as any other content.
#pragma once

#include <map>
#include <set>

#include "filters/kit/field_instruction.h"
#include "filters/rtf/reading/objects.h"
#include "filters/rtf/reading/sender.h"
#include "filters/rtf/reading/story.h"
#include "filters/rtf/reading/survey.h"

namespace rtf::reading {

struct Options {
  bool readsOnlyStyles, definesStyles, readsPictures, keepsObjects, avoidsEmptyRecords;
};

class Parser {
 public:
  Parser(const flt::CFromFilter& out, const Options& options, platform::CFile& file);

  // The result of the parse. A negative answer of the receiver is thrown.
  int32_t Parse(const std::string& path);

 private:
  // A box to tick, or a list to choose from.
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

  // What a group hands down to those in it.
  struct Group {
    CharacterState characters;
    ParagraphState paragraph;
    std::shared_ptr<const Link> link;
    Story* story = nullptr;
    std::string* collectedText = nullptr;  // text goes here in UTF-8, not into the story
    bool isMuted = false;                  // text goes nowhere
    bool isListText = false;               // a number or bullet
    bool isIndexEntry = false;             // its hidden text is for the index alone
    bool isInCell = false;                 // whatever its paragraphs say: its tables are nested ones
    Field* field = nullptr;
    Object* object = nullptr;
    size_t objectsBeforeShape = 0;
    int64_t shapeWidth = 0, shapeHeight = 0;  // of the picture that is its content
    bool isInShape = false;                   // in its instructions, which are muted
    bool shapeIsMuted = false;                // and so is the place where it stands
    bool isLettering = false;                 // drawn text, which breaks its lines with control characters
    bool isPreferredPicture = false;          // the first of two forms
  };

  // parser.cpp
  Group& CurrentGroup() { return groups_.back(); }
  // Gives the state in which `ReadRest` then reads the rest of the group, and which ends with that.
  Group& EnterGroup();
  void ReadRestOfGroup();
  std::string CollectText();
  std::string CollectLatinText();
  void AddCollected(std::string_view text);
  void ProcessToken(const Token& token);
  void ProcessText(const Token& text);
  void AddCharacterRun(const CharacterRun& letters);
  void ProcessWord(const Token& word);
  bool ApplyFormat(const Token& word, CharacterState& characters, ParagraphState& paragraph);
  bool ProcessBreak(Word word);
  void ProcessTableBreak(Word word);
  void ReadDestination(const Token& word);
  void SkipOptionalGroup(const Token& word);
  void ReadStylesOnly();
  bool ShowsContent() {
    return !CurrentGroup().isMuted && !CurrentGroup().collectedText && !CurrentGroup().characters.isDeleted;
  }
  bool ShowsText();
  TextAttributes CurrentAttributes();
  ParagraphState CurrentParagraph();
  void AddText(std::string text);
  void Add(Item item);  // with the look in force, and only where content shows
  void AddToStory(Item&& item);
  int32_t Finish(const std::string& path);
  void Log(uint32_t messageId, flt::Inserts inserts = {}) const;
  void LogUnknown(const Token& word);

  // read_styles.cpp
  void ReadStyleSheet();
  void ProcessStyleWord(const Token& word, StyleEntry& entry);
  void DefineStyle(const StyleEntry& entry);
  void DefineParagraphStyle(const StyleEntry& entry, const Style& style);
  Style* FindStyle(int32_t number, StyleKind kind);

  // read_text.cpp
  bool ReadTextDestination(const Token& word);
  Blocks ReadStory();
  void ReadHeader(const Token& word);
  void ReadNote(std::string linkText, const TextAttributes& attributes);
  void ReadInformation(TFCODE code);
  void ReadBookmark();
  void ReadListText();
  void ReadUnicodeHalf();
  void ReadField();
  void ReadFieldResult();
  void ReadForm();
  bool BeginField(Field& field);
  bool AddFormResult(const Form& form, std::string_view keyword);
  void LogFieldWithoutResult(std::string_view instruction);
  bool AddSymbol(const flt::FieldInstruction& instruction);

  // read_objects.cpp
  bool ReadObjectDestination(const Token& word);
  void ReadPreferredPicture();
  void ReadPlacedPicture();
  void PlacePicture(Picture& picture);
  Group& EnterShape();
  Group& EnterShapeContent();
  void ReadEquation();
  void ReadTextBox(bool isLettering);
  void ReadObject();
  void ApplyToObject(const Token& word);
  bool ReadObjectData();
  void ReadObjectResult();
  void FindPictureInResult(Object& object);
  bool PlaceObject(Object& object);

  const flt::CFromFilter& out_;
  const Options options_;
  Tokenizer tokens_;
  DocumentSurvey survey_;
  Fonts fonts_;
  Formatter formatter_;
  Levels levels_;
  Objects objects_;
  Receiver receiver_;
  RecordSender records_;
  Story body_;

  std::vector<Group> groups_;  // they never move
  size_t destinationDepth_ = 0;
  uint32_t tokenCount_ = 0;
  uint32_t nestedCellEnd_ = 0;    // `tokenCount_` at the last one
  std::set<std::string> logged_;  // unknown words, and fields that are left out

  std::map<std::pair<int32_t, StyleKind>, Style> styles_;
  std::set<std::pair<std::string, StyleKind>> styleNames_;
  CharacterState plainCharacters_;
  ParagraphState plainParagraph_;
  flt::CFltPara normalParagraph_;

  std::string dropCap_;              // the first letter of the next paragraph, which has one of its own
  bool hasParagraphFormat_ = false;  // since the last paragraph's end
  uint32_t footnoteCount_ = 0, annotationCount_ = 0;
  std::optional<TextAttributes> noteMark_;
  std::string initials_;
  bool isInHeader_ = false;
  bool isPublished_ = false;  // of the bookmark that is read
  size_t objectCount_ = 0;    // pictures and text boxes; they make their stand-ins needless
  bool skipsFallback_ = false;
  std::string shapeProperty_;
  std::optional<Picture> macPicture_;  // waits whether another form follows, since few programs show it
};

}  // namespace rtf::reading
