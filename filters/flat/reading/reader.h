// Reads a flat file and all files that it includes. reader.cpp finds the codes and checks whether they are
// allowed, and the files read_*.cpp handle them.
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
  // Classes of codes. A code is allowed where at least one of its classes is open.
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
    uint32_t endClasses = 0;  // 0 if there is no end code
    Handler readEnd = nullptr;
  };
  static const CodeForm* FindCode(CodeWord word);

  // A file, or the text between a code and its end code.
  struct Scope {
    enum Kind { kFile, kNoteText, kPopupText, kHeaderText, kInformationText, kTableText } kind;
    uint32_t openClasses;    // codes of these classes are allowed
    uint32_t inherited = 0;  // in a table: classes of the surrounding text that its cells allow, too
    bool hasEnded = false;
  };
  // The state of one text. A note, a popup or another separate text has a state of its own.
  struct TextState {
    Formats formats;
    bool isCharacterChanged = false, isParagraphChanged = false, isLineEmpty = true;
    std::string charStyle, pen;
    std::vector<std::string> fields;  // that have begun but not ended
  };
  // The source of a named popup or a captured text. It is saved if the filter that receives the codes doesn't
  // support such texts, and read again wherever the text is used.
  struct SavedText {
    SavedText(Source& file, uint64_t from, std::shared_ptr<SavedText> capture)
        : source(file, from), captured(std::move(capture)) {}
    Source source;
    std::shared_ptr<SavedText> captured;  // captured text that this text inserts
  };
  struct NamedPopup {
    std::shared_ptr<SavedText> text;  // null until the popup is defined
    bool isUsed = false;              // there is a link to it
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
  // Call `MayInclude` before you read a file that the source names, and `AddIncluded` if the file is used.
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
  std::vector<Source*> files_;  // the file that is being read and those that include it, outermost first
  // The definition files that have been read, by their full paths, with the number of the last source that
  // included each.
  std::unordered_map<std::string, size_t> definitionFiles_;
  size_t sourceCount_ = 0;        // number of sources so far, including the current one
  size_t includedFileCount_ = 0;  // counts each file as often as it was included
  Scope* scope_ = nullptr;
  size_t depth_ = 0;
  std::string code_, listedCode_;  // for messages
  bool acceptsVersion31Objects_ = false;

  TextState textState_;
  HeadingState heading_;
  std::optional<uint8_t> openIndexField_;
  uintptr_t capture_ = 0;
  std::shared_ptr<SavedText> capturedText_;  // if the receiving filter doesn't support captures
  std::unordered_map<std::string, NamedPopup> namedPopups_;  // by their lowercase names
  uint64_t repeatedBytes_ = 0;  // how many bytes of saved text the current record has repeated
  enum { kNothingKept, kKeeping, kInserting, kInNamedPopup } savedTextState_ = kNothingKept;
  bool isLinkRejected_ = false;  // the last link was rejected, and its end code has not come yet
};

inline const char* TextOrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
template <class T>
const T* PointerOrNull(const std::optional<T>& value) {
  return value ? &*value : nullptr;
}

}  // namespace flat
