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
  explicit From_TMF31(const flt::FilterStartInfo& start);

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

  using Handler = void (From_TMF31::*)(CodeWord code);
  struct CodeForm {
    CodeWord word;
    uint32_t classes;
    Handler read;
    uint32_t endClasses = 0;  // 0: it has no end code
    Handler readEnd = nullptr;
  };
  static const CodeForm* FindCode(CodeWord word);

  // A file, or what stands between a code and its end code.
  struct Scope {
    enum Kind { kFile, kNoteText, kPopupText, kHeaderText, kInformationText, kTableText } kind;
    uint32_t openClasses;    // classes
    uint32_t inherited = 0;  // those that the cells of a table have from around it
    bool hasEnded = false;
  };
  // What a note or the like has of its own.
  struct TextState {
    Formats formats;
    bool isCharacterChanged = false, isParagraphChanged = false, isLineEmpty = true;
    std::string charStyle, pen;
    std::vector<std::string> fields;  // that are open
  };
  // What the receiver cannot keep. It is sent where it is used.
  struct SavedText {
    SavedText(Source& file, uint64_t from, std::shared_ptr<SavedText> capture)
        : source(file, from), captured(std::move(capture)) {}
    Source source;
    std::shared_ptr<SavedText> captured;  // the one that it inserts itself
  };
  struct NamedPopup {
    std::shared_ptr<SavedText> text;  // none before it is defined
    bool isUsed = false;              // by a link
  };

  // ---- reader.cpp
  int32_t ReadFile(const std::string& path, uint32_t openClasses);
  void ReadScope(Scope level);
  void ReadSubDocument(Scope::Kind kind, uint32_t openClasses, TFCODE end);
  std::shared_ptr<SavedText> SaveText(uint32_t openClasses);
  void SendSavedText(SavedText& text, uint32_t openClasses, TFCODE end);
  void ReadText();
  void RejectText(uint64_t startOffset);
  bool HasRecordAhead();
  void ReadCode();
  void RejectCode(const CodeForm& form, uint64_t startOffset);
  void SkipCode(uint64_t startOffset);
  void Close() { in_.Expect(kClose); }
  void CloseAndEnterScope();
  void EndScope(Scope::Kind kind);
  Formats ReadFormatList(uint32_t classes, Formats formats = {});
  std::optional<std::string_view> SkipThrough(std::initializer_list<std::string_view> terminators,
                                              size_t* foundIndex = nullptr);
  std::string FindFile(const std::string& name) const;
  // Ask `MayTake` before reading a file that the source names; call `NoteTaken` when it has come in.
  bool MayInclude(const std::string& path) const;
  void AddIncluded(const std::string& path) const;

  void ReportProblem(uint32_t messageId) { ReportProblem(messageId, in_.source->Tell()); }
  void ReportProblem(uint32_t messageId, uint64_t offset);
  void ReportProblem(uint32_t messageId, uint64_t offset, flt::Inserts inserts);
  tagFLTPOSINFO Locate(uint64_t offset);
  void SendProgress();
  void SendCharacterFormat();
  void EndParagraph();

  // ---- read_control.cpp
  void Comment(CodeWord), HandleCondition(CodeWord), HandleElse(CodeWord), HandleInclude(CodeWord),
      HandleVersion(CodeWord), HandleExtension(CodeWord);
  void IgnoreCode(CodeWord), HandleObsolete(CodeWord), HandleUnsupported(CodeWord);
  bool ReadCondition();

  // ---- read_text.cpp
  void HandleRecord(CodeWord), HandleHeading(CodeWord), Break(CodeWord), HandleCharacter(CodeWord),
      HandleCharacterFormat(CodeWord), HandleParagraphFormat(CodeWord);
  void Apply(CodeWord), HandleStyleEnd(CodeWord), HandleMark(CodeWord), HandleIndexField(CodeWord),
      HandleGeneratedText(CodeWord), HandlePlacedObject(CodeWord);
  void Table(CodeWord), HandleRow(CodeWord), Cell(CodeWord), HandleCellEnd(CodeWord), EndTable(CodeWord);
  void EndSpan(TFCODE end, std::string& name);

  // ---- read_links.cpp
  void HandleJumpLink(CodeWord), HandleObjectLink(CodeWord), HandlePopupLink(CodeWord),
      HandleNamedLink(CodeWord), HandleProgramLink(CodeWord), HandleQueryLink(CodeWord);
  void HandleEndNoteLink(CodeWord), HandleLinkEnd(CodeWord);
  void Note(CodeWord), HandleNoteEnd(CodeWord), HandlePopupEnd(CodeWord), HandleCapture(CodeWord),
      HandleReplay(CodeWord);
  void SendLink(TFCODE code, const void* data, flt::CodeArgument number = {});
  void FreeCapture();
  void SavePopup(const FLTNOTE& note, uint32_t mode);
  bool SendAsPopup(const std::string& name, const std::string& style);

  // ---- read_definitions.cpp
  void HandleLevels(CodeWord), HandleParagraphStyle(CodeWord), HandleCharacterStyle(CodeWord),
      Field(CodeWord), HandleObject(CodeWord), HandleQueryTemplate(CodeWord);
  void HandleRemoveOrRename(CodeWord), Font(CodeWord), HandleHitList(CodeWord), HandlePartition(CodeWord),
      Reconcile(CodeWord);
  void HandleInformation(CodeWord), HandleInformationEnd(CodeWord), HandleTitle(CodeWord),
      HandleWallpaper(CodeWord), HandleHeader(CodeWord), HandleHeaderEnd(CodeWord);
  void DefineProperty(const std::string& name);
  void DefineObject(TFCODE question, const void* name, const FileName& file, FLTOBJECTDEF definition);
  uint32_t ReadIndexOptions(uint32_t type);
  uint32_t ReadItemKind(CodeWord code);

  const bool sendsComments_, sendsIds_, failsWithoutInclude_, passesIncludes_, isStyleSheet_;
  const uint32_t defaultMode_;
  const std::string positionLink_;
  struct {
    std::string name;
    bool isDefined = false;
  } indexFields_[2];  // for "-" and "+"

  Parameters in_;
  std::vector<Source*> files_;  // the top one first
  // By their full names, with the last source that has named them.
  std::unordered_map<std::string, size_t> definitionFiles_;
  size_t sourceCount_ = 0;        // sources, with the one that is being read
  size_t includedFileCount_ = 0;  // files, counted as often as they were read
  Scope* scope_ = nullptr;
  size_t depth_ = 0;
  std::string code_, listedCode_;  // for messages
  bool acceptsVersion31Objects_ = false;

  TextState textState_;
  HeadingState heading_;
  std::optional<uint8_t> openIndexField_;
  uintptr_t capture_ = 0;
  std::shared_ptr<SavedText> capturedText_;                  // where the receiver has no captures
  std::unordered_map<std::string, NamedPopup> namedPopups_;  // by their names in small letters
  uint64_t repeatedBytes_ = 0;                               // bytes of kept text, in the open record
  enum { kNothingKept, kKeeping, kInserting, kInNamedPopup } savedTextState_ = kNothingKept;
  bool isLinkRejected_ = false;  // the last, and its end has not come
};

inline const char* TextOrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
template <class T>
const T* PointerOrNull(const std::optional<T>& value) {
  return value ? &*value : nullptr;
}

}  // namespace flat
