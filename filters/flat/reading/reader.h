// Reads a flat file with all that it includes. reader.cpp finds the codes and says where each may stand; the
// files read_*.cpp say what they send.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "filters/flat/reading/format_codes.h"
#include "filters/kit/entry_points.h"

namespace flat {

ISMYFILE IsFlatFile(const flt::FileCall& call);

class From_TMF31 final : public flt::CFromFilter {
 public:
  explicit From_TMF31(const flt::FilterStart& start);

  int32_t Parse(const std::string& path) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;

 private:
  // A code is read where one of its classes is open.
  enum Class : uint32_t {
    kHead = 1 << 0,
    kDefinitions = 1 << 1,
    kInformation = 1 << 2,
    kRecord = 1 << 3,
    kNote = 1 << 4,
    kCharacter = 1 << 5,
    kParagraph = 1 << 6,
    kLink = 1 << 7,
    kStyle = 1 << 8,
    kField = 1 << 9,
    kTable = 1 << 10,
    kGroup = 1 << 11,
    kLine = 1 << 12,
    kTableBody = 1 << 13,
    kPage = 1 << 14,
    kCellEnd = 1 << 15,
    kGenerated = 1 << 16,
    kNoteEnd = 1 << 17,
    kText = 1 << 18,
    kTableFormat = 1 << 19,
    kCellFormat = 1 << 20,
    kAnchor = 1 << 21,
    kComment = 1 << 22,
    kObject = 1 << 23,
    kPopupEnd = 1 << 24,
    kEverywhere = 1 << 25,

    kFormattedText = kText | kCharacter | kParagraph | kStyle | kField | kLine | kPage | kObject | kComment,
    kTopOfFlatFile = kHead | kInformation | kRecord | kComment,
    kTopOfDefinitions = kHead | kInformation | kDefinitions | kComment,
    kInRecord = kFormattedText | kInformation | kRecord | kNote | kLink | kTable | kGroup | kAnchor,
    kInCell = kFormattedText | kLink | kGroup | kNote | kAnchor | kTableBody | kCellEnd,
    kInPopup = kFormattedText | kLink | kTable | kAnchor | kPopupEnd,
    kInNote = kInPopup | kNoteEnd,
    kInSubDocument = kInNote & ~kPopupEnd,
    kInHeader = kFormattedText | kLink | kTable | kGenerated,
    kInInformation = kInformation | kLine | kText,
  };

  using Handler = void (From_TMF31::*)(Word code);
  struct CodeForm {
    Word word;
    uint32_t classes;
    Handler read;
    uint32_t endClasses = 0;  // 0: it has no end code
    Handler readEnd = nullptr;
  };
  static const CodeForm* FindCode(Word word);

  // A file, or what stands between a code and its end code.
  struct Level {
    enum Kind { kFile, kNoteText, kPopupText, kHeaderText, kInformationText, kTableText } kind;
    uint32_t open;           // classes
    uint32_t inherited = 0;  // those that the cells of a table have from around it
    bool hasEnded = false;
  };
  // What a note or the like has of its own.
  struct Running {
    Formats formats;
    bool isCharacterChanged = false, isParagraphChanged = false, isLineEmpty = true;
    std::string charStyle, pen;
    std::vector<std::string> fields;  // that are open
  };
  // What the receiver cannot keep. It is sent where it is used.
  struct KeptText {
    KeptText(Source& file, uint64_t from, std::shared_ptr<KeptText> capture)
        : source(file, from), captured(std::move(capture)) {}
    Source source;
    std::shared_ptr<KeptText> captured;  // the one that it inserts itself
  };
  struct NamedPopup {
    std::shared_ptr<KeptText> text;  // none before it is defined
    bool isUsed = false;             // by a link
  };

  // ---- reader.cpp
  int32_t ReadFile(const std::string& path, uint32_t open);
  void ReadLevel(Level level);
  void ReadSubDocument(Level::Kind kind, uint32_t open, TFCODE end);
  std::shared_ptr<KeptText> KeepText(uint32_t open);
  void SendKept(KeptText& text, uint32_t open, TFCODE end);
  void ReadText();
  void RefuseText(uint64_t start);
  bool HasRecordAhead();
  void ReadCode();
  void Refuse(const CodeForm& form, uint64_t start);
  void SkipCode(uint64_t start);
  void Close() { in_.Expect(kClose); }
  void CloseAndNest();
  void EndLevel(Level::Kind kind);
  Formats ReadList(uint32_t classes, Formats formats = {});
  std::optional<std::string_view> SkipThrough(std::initializer_list<std::string_view> ends,
                                              size_t* which = nullptr);
  std::string FindFile(const std::string& name) const;
  // Ask `MayTake` before reading a file that the source names; call `NoteTaken` when it has come in.
  bool MayTake(const std::string& path) const;
  void NoteTaken(const std::string& path) const;

  void Report(uint32_t message) { Report(message, in_.source->Tell()); }
  void Report(uint32_t message, uint64_t place);
  void Report(uint32_t message, uint64_t place, flt::Inserts inserts);
  tagFLTPOSINFO Locate(uint64_t place);
  void SendProgress();
  void SendCharacterFormat();
  void EndParagraph();

  // ---- read_control.cpp
  void Comment(Word), Condition(Word), OtherBranch(Word), Include(Word), Version(Word), Extension(Word);
  void Nothing(Word), Obsolete(Word), Unsupported(Word);
  bool ReadCondition();

  // ---- read_text.cpp
  void Record(Word), Heading(Word), Break(Word), Character(Word), CharacterFormat(Word),
      ParagraphFormat(Word);
  void Apply(Word), EndApplied(Word), Mark(Word), IndexField(Word), Generated(Word), PlaceObject(Word);
  void Table(Word), Row(Word), Cell(Word), EndCell(Word), EndTable(Word);
  void EndSpan(TFCODE end, std::string& name);

  // ---- read_links.cpp
  void JumpLink(Word), ObjectLink(Word), PopupLink(Word), NamedLink(Word), ProgramLink(Word), QueryLink(Word);
  void EndNoteLink(Word), EndLink(Word);
  void Note(Word), EndNote(Word), EndPopup(Word), Capture(Word), Replay(Word);
  void SendLink(TFCODE code, const void* data, flt::Word number = {});
  void FreeCapture();
  void KeepPopup(const FLTNOTE& note, uint32_t mode);
  bool SendAsPopup(const std::string& name, const std::string& style);

  // ---- read_definitions.cpp
  void Levels(Word), ParagraphStyle(Word), CharacterStyle(Word), Field(Word), Object(Word),
      QueryTemplate(Word);
  void RemoveOrRename(Word), Font(Word), HitList(Word), Partition(Word), Reconcile(Word);
  void Information(Word), EndInformation(Word), Title(Word), Wallpaper(Word), Header(Word), EndHeader(Word);
  void Property(const std::string& name);
  void DefineObject(TFCODE question, const void* name, const FileName& file, FLTOBJECTDEF definition);
  uint32_t ReadIndexOptions(uint32_t type);
  uint32_t ReadItemKind(Word code);

  const bool sendsComments_, sendsIds_, failsWithoutInclude_, passesIncludes_, isStyleSheet_;
  const uint32_t usualMode_;
  const std::string positionLink_;
  struct {
    std::string name;
    bool isDefined = false;
  } indexFields_[2];  // for "-" and "+"

  Parameters in_;
  std::vector<Source*> files_;  // the top one first
  // By their full names, with the last source that has named them.
  std::unordered_map<std::string, size_t> definitionFiles_;
  size_t parsed_ = 0;    // sources, with the one that is being read
  size_t included_ = 0;  // files, counted as often as they were read
  Level* level_ = nullptr;
  size_t depth_ = 0;
  std::string code_, listedCode_;  // for messages
  bool takesOlderObjects_ = false;

  Running running_;
  HeadingState heading_;
  std::optional<uint8_t> openIndexField_;
  uintptr_t capture_ = 0;
  std::shared_ptr<KeptText> captured_;                       // where the receiver has no captures
  std::unordered_map<std::string, NamedPopup> namedPopups_;  // by their names in small letters
  uint64_t repeated_ = 0;                                    // bytes of kept text, in the open record
  enum { kNothingKept, kKeeping, kInserting, kInNamedPopup } kept_ = kNothingKept;
  bool isLinkRefused_ = false;  // the last, and its end has not come
};

inline const char* TextOrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
template <class T>
const T* PointerTo(const std::optional<T>& value) {
  return value ? &*value : nullptr;
}

}  // namespace flat
