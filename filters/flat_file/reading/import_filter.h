// Reads a flat file and all files that it includes. import_filter.cpp finds the codes in the text and checks
// whether they are allowed at their position. The functions that handle them are in the files
// *_tag_reader.cpp.
#pragma once

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "filters/flat_file/reading/formatting_tag_reader.h"
#include "filters/kit/entry_point_macros.h"

namespace flat {

// Sets a variable, and restores its old value at the end of the scope.
template <class T>
class ScopedValue {
 public:
  ScopedValue(T& variable, T value)
      : variable_(variable), oldValue_(std::exchange(variable, std::move(value))) {}
  ~ScopedValue() { variable_ = std::move(oldValue_); }

 private:
  T& variable_;
  T oldValue_;
};

ISMYFILE IsFlatFile(const flt::FileCall& call);

class From_TMF31 final : public flt::CFromFilter {
 public:
  explicit From_TMF31(const flt::FilterStartInfo& start);

  int32_t Parse(const std::string& path) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;

 private:
  // Each code belongs to one or more of these classes. It is allowed only where at least one of its classes
  // is allowed.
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
    uint32_t endClasses = 0;  // the classes of the code that ends this one, or 0 if there is none
    Handler readEnd = nullptr;
  };
  static const CodeForm* FindCode(CodeWord word);

  // A part of the source with its own set of allowed codes: a file, or the text between a code and its end
  // code.
  struct Scope {
    enum Kind { kFile, kNoteText, kPopupText, kHeaderText, kInformationText, kTableText } kind;
    uint32_t openClasses;  // the classes of codes that are allowed
    // For a table, the classes of the surrounding text that are also allowed in its cells.
    uint32_t inherited = 0;
    bool hasEnded = false;
  };
  // The formats, styles and fields that are in effect. Notes, popups and other separate texts have their own
  // state.
  struct TextState {
    Formats formats;
    bool isCharacterChanged = false, isParagraphChanged = false, isLineEmpty = true;
    std::string charStyle, pen;
    std::vector<std::string> fields;  // fields that have begun and not ended yet
    uint8_t characterSet = 0;         // the character set of the last text, as for SendCharacterFormat
  };
  // The source of a named popup or a captured text. If the next filter can't store such a text, the reader
  // saves its source, and reads it again wherever the text is used.
  struct SavedText {
    SavedText(BufferedTextReader& file, uint64_t from, std::shared_ptr<SavedText> capture)
        : source(file, from), captured(std::move(capture)) {}
    BufferedTextReader source;
    // The captured text that was current when this text was saved. It is needed if this text inserts the
    // captured text.
    std::shared_ptr<SavedText> captured;
  };
  struct NamedPopup {
    std::shared_ptr<SavedText> text;  // null if there is a link to the popup, but no definition yet
    bool isUsed = false;              // whether there is a link to the popup
  };

  // ---- Files, scopes and text (import_filter.cpp)
  int32_t ReadFile(const std::string& path, uint32_t allowedClasses);
  void ReadScope(Scope scope);
  void ReadSubDocument(Scope::Kind kind, uint32_t allowedClasses, TFCODE end);
  std::shared_ptr<SavedText> CaptureText(uint32_t allowedClasses);
  void SendSavedText(SavedText& text, uint32_t allowedClasses, TFCODE end);
  void ReadText();
  void RejectText(uint64_t startOffset);
  bool HasRecordAhead();
  bool IsCodeNext();
  void ReadCode();
  void RejectCode(const CodeForm& form, uint64_t startOffset);
  void SkipCode(uint64_t startOffset);
  void Close() { in_.Expect(kClose); }
  void CloseAndEnterScope();
  void EndScope(Scope::Kind kind);
  Formats ReadFormatList(uint32_t classes, Formats formats = {});
  std::optional<std::u32string_view> SkipThrough(std::initializer_list<std::string_view> terminators,
                                                 size_t* foundIndex = nullptr);
  std::string FindFile(const std::string& name) const;
  // If the source names a file, call `MayIncludeFile` before you read this file, and `AddIncludedFile` if its
  // content is used.
  bool MayIncludeFile(const std::string& path) const;
  void AddIncludedFile(const std::string& path) const;

  void ReportProblem(uint32_t messageId) { ReportProblem(messageId, in_.source->GetOffset()); }
  void ReportProblem(uint32_t messageId, uint64_t offset);
  void ReportProblem(uint32_t messageId, uint64_t offset, flt::Inserts inserts);
  tagFLTPOSINFO Locate(uint64_t offset);
  void ReportProgress();
  void SendCharacterFormat(uint8_t characterSet = 0);
  void EndParagraph();

  // ---- Comments, conditions and included files (include_and_condition_tag_reader.cpp)
  void Comment(CodeWord), HandleCondition(CodeWord), HandleElse(CodeWord), HandleInclude(CodeWord),
      HandleVersion(CodeWord), HandleExtension(CodeWord);
  void IgnoreCode(CodeWord), HandleObsolete(CodeWord), HandleUnsupported(CodeWord);
  bool ReadCondition();

  // ---- Records, formats and tables (text_and_table_tag_reader.cpp)
  void HandleRecord(CodeWord), HandleHeading(CodeWord), Break(CodeWord), HandleCharacter(CodeWord),
      HandleCharacterFormat(CodeWord), HandleParagraphFormat(CodeWord);
  void Apply(CodeWord), HandleStyleEnd(CodeWord), HandleMark(CodeWord), HandleIndexField(CodeWord),
      HandleGeneratedText(CodeWord), HandlePlacedObject(CodeWord);
  void Table(CodeWord), HandleRow(CodeWord), Cell(CodeWord), HandleCellEnd(CodeWord), EndTable(CodeWord);
  void EndSpan(TFCODE end, std::string& name);

  // ---- Links, notes and popups (link_tag_reader.cpp)
  void HandleJumpLink(CodeWord), HandleObjectLink(CodeWord), HandlePopupLink(CodeWord),
      HandleNamedLink(CodeWord), HandleProgramLink(CodeWord), HandleQueryLink(CodeWord);
  void HandleEndNoteLink(CodeWord), HandleLinkEnd(CodeWord);
  void Note(CodeWord), HandleNoteEnd(CodeWord), HandlePopupEnd(CodeWord), HandleCapture(CodeWord),
      HandleReplay(CodeWord);
  void SendLink(TFCODE code, const void* data, flt::CodeArgument number = {});
  void FreeCapture();
  void SavePopup(const FLTNOTE& note, uint32_t mode);
  bool SendAsPopup(const std::string& name, const std::string& style);

  // ---- Definitions and properties (style_and_metadata_tag_reader.cpp)
  void HandleLevels(CodeWord), HandleParagraphStyle(CodeWord), HandleCharacterStyle(CodeWord),
      Field(CodeWord), HandleObject(CodeWord), HandleQueryTemplate(CodeWord);
  void HandleRemoveOrRename(CodeWord), Font(CodeWord), HandleHitList(CodeWord), HandlePartition(CodeWord),
      Reconcile(CodeWord);
  void HandleInformation(CodeWord), HandleInformationEnd(CodeWord), HandleTitle(CodeWord),
      HandleWallpaper(CodeWord), HandleHeader(CodeWord), HandleHeaderEnd(CodeWord);
  void DefineProperty(const std::string& name);
  void DefineObject(TFCODE queryCode, const void* name, const FileName& file, FLTOBJECTDEF definition);
  uint32_t ReadIndexOptions(uint32_t type);
  uint32_t ReadItemKind(CodeWord code);

  const bool sendsComments_, sendsIds_, failsWithoutInclude_, passesIncludes_, isStyleSheet_;
  const uint32_t defaultMode_;
  const std::string positionLink_;
  struct {
    std::string name;
    bool isDefined = false;
    // Fields with special index options. <IX-> begins the first of these fields, and <IX+> begins the second
    // one.
  } indexFields_[2];

  TagParameterReader in_;
  // All open files; each file includes the next one, and the last one is being read.
  std::vector<BufferedTextReader*> files_;
  // The definition files that have been read. The key is the full path, and the value is the number of the
  // last source that included the file, counted as in `sourceCount_`.
  std::unordered_map<std::string, size_t> definitionFiles_;
  size_t sourceCount_ = 0;  // number of sources that have begun, including the current one
  // Number of included files; a file that is included repeatedly counts each time.
  size_t includedFileCount_ = 0;
  Scope* scope_ = nullptr;
  size_t depth_ = 0;
  std::string code_, listedCode_;  // the current code, and the current item in its list, as shown in messages
  bool acceptsVersion31Objects_ = false;

  TextState textState_;
  HeadingState heading_;
  std::optional<uint8_t> openIndexField_;
  uintptr_t capture_ = 0;
  std::shared_ptr<SavedText> capturedText_;  // exists only if the next filter doesn't support captured texts
  std::unordered_map<std::string, NamedPopup> namedPopups_;  // the keys are the names in lowercase
  uint64_t repeatedBytes_ = 0;  // number of bytes of saved text that were inserted into the current record
  enum { kNothingKept, kKeeping, kInserting, kInNamedPopup } savedTextState_ = kNothingKept;
  // Whether the next filter has rejected the last link. It may then also reject the code that ends the link.
  // This second error isn't reported.
  bool isLinkRejected_ = false;
};

inline const char* TextOrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
template <class T>
const T* PointerOrNull(const std::optional<T>& value) {
  return value ? &*value : nullptr;
}

}  // namespace flat
