#include "filters/flat_file/reading/import_filter.h"

#include <array>
#include <filesystem>

#include "filters/flat_file/flat.enu.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace flat {
namespace {

constexpr size_t kMaxRunLength = 1024, kMaxDepth = 100;

}  // namespace

ISMYFILE IsFlatFile(const flt::FileCall& call) {
  constexpr size_t kCheckedBytes = 8091;
  const std::optional<std::string> fileStart = flt::ReadFileStart(call.file, 64 << 10);
  if (!fileStart) return ISMYFILE_UNDECIDED;
  std::string_view text = *fileStart;
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  while (!text.empty() && static_cast<uint8_t>(text[0]) <= ' ') text.remove_prefix(1);
  if (text.starts_with('<')) {
    if (text.size() < 3 || !IsCapital(text[1]) || !IsCapital(text[2])) return ISMYFILE_NO;
    if (text.size() > 3 && IsNameCharacter(static_cast<uint8_t>(text[3]))) return ISMYFILE_NO;
    for (const CodeWord word : {"CM"_w, "DI"_w, "FO"_w, "HE"_w, "RD"_w, "VI"_w})
      if (word == MakeWord(text[1], text[2])) return ISMYFILE_YES;
  }
  return text.find('\0') < kCheckedBytes ? ISMYFILE_NO : ISMYFILE_UNDECIDED;
}

const From_TMF31::CodeForm* From_TMF31::FindCode(CodeWord word) {
  using R = From_TMF31;
  struct Family {
    std::string_view words;
    uint32_t classes;
    Handler read;
    uint32_t endClasses = 0;
    Handler readEnd = nullptr;
  };
  static constexpr Family kVocabulary[] = {
      {"CM", kComment, &R::Comment},
      {"IF", kEverywhere, &R::HandleCondition, kEverywhere, &R::IgnoreCode},
      {"EI", kEverywhere, &R::HandleElse},
      {"DI", kHead, &R::HandleInclude},
      {"FI", kEverywhere, &R::HandleInclude},
      {"VI", kEverywhere, &R::HandleVersion},
      {"UX", kEverywhere, &R::HandleExtension},
      {"CL UG MS UR", kDefinitions, &R::HandleObsolete},
      {"IA OM", kRecord, &R::HandleUnsupported},

      {"RD", kRecord, &R::HandleRecord},
      {"BH EH", kRecord | kCellEnd, &R::HandleHeading},
      {"CR HS PP SE TB", kLine, &R::Break},
      {"HR", kLine | kCellFormat, &R::Break},
      {"PB", kPage, &R::Break},
      {"CH", kText, &R::HandleCharacter},
      {"BC BD CD FC FT HD ID IT OU PT RP SB SH SO SP UN", kCharacter, &R::HandleCharacterFormat},
      {"SS", kCharacter, &R::HandleCharacterFormat, kCharacter, &R::HandleCharacterFormat},
      {"LH LS LW NL NP TS", kParagraph, &R::HandleParagraphFormat},
      {"AP BP IN", kParagraph | kTableFormat, &R::HandleParagraphFormat},
      {"KN KT", kParagraph | kCellFormat, &R::HandleParagraphFormat},
      {"BR JU SD", kParagraph | kTableFormat | kCellFormat, &R::HandleParagraphFormat},
      {"HG VG", kTableFormat, nullptr},
      {"HC HI MD MR VA", kCellFormat, nullptr},
      {"LV", kRecord | kCellEnd, &R::Apply},
      {"PS", kStyle, &R::Apply},
      {"CS", kStyle, &R::Apply, kStyle, &R::HandleStyleEnd},
      {"FD PN", kField, &R::Apply, kField, &R::HandleStyleEnd},
      {"IX", kField, &R::HandleIndexField, kField, &R::HandleIndexField},
      {"GR", kGroup | kHead, &R::HandleMark},
      {"BK JD", kAnchor, &R::HandleMark},
      {"GA GD GF GI GM GP GQ GT", kGenerated, &R::HandleGeneratedText},
      {"OB", kObject, &R::HandlePlacedObject},
      {"TA", kTable, &R::Table, kTableBody, &R::EndTable},
      {"RO", kTableBody, &R::HandleRow, kTableBody, &R::IgnoreCode},
      {"CE", kTableBody, &R::Cell, kCellEnd, &R::HandleCellEnd},

      {"JL", kLink, &R::HandleJumpLink, kLink, &R::HandleLinkEnd},
      {"OL", kLink, &R::HandleObjectLink, kLink, &R::HandleLinkEnd},
      {"PW", kLink, &R::HandlePopupLink, kLink, &R::HandleLinkEnd},
      {"DL ML PX SL WW", kLink, &R::HandleNamedLink, kLink, &R::HandleLinkEnd},
      {"PL", kLink, &R::HandleProgramLink, kLink, &R::HandleLinkEnd},
      {"QL", kLink, &R::HandleQueryLink, kLink, &R::HandleLinkEnd},
      {"EN", kLink, &R::HandleEndNoteLink, kLink, &R::HandleLinkEnd},
      {"UL", kLink, &R::HandleExtension, kLink, &R::HandleLinkEnd},
      {"EL", kLink, &R::HandleLinkEnd, kLink, &R::HandleLinkEnd},
      {"NT", kNote, &R::Note, kNoteEnd, &R::HandleNoteEnd},
      {"DP", kNote | kInformation, &R::Note, kNoteEnd, &R::HandleNoteEnd},
      {"DD", kNote | kInformation, &R::HandleCapture, kNoteEnd, &R::HandleNoteEnd},
      {"LT", kPopupEnd, &R::HandlePopupEnd},
      {"DW", kRecord | kText, &R::HandleReplay},

      {"LN", kDefinitions, &R::HandleLevels},
      {"LE PA", kDefinitions, &R::HandleParagraphStyle},
      {"ST PD", kDefinitions, &R::HandleCharacterStyle},
      {"FE", kDefinitions, &R::Field},
      {"OD", kDefinitions, &R::HandleObject},
      {"QT", kDefinitions, &R::HandleQueryTemplate},
      {"XX", kDefinitions | kRecord, &R::HandleRemoveOrRename},
      {"RN", kDefinitions, &R::HandleRemoveOrRename},
      {"DF", kDefinitions, &R::Font},
      {"HL", kDefinitions, &R::HandleHitList},
      {"PR", kDefinitions, &R::HandlePartition},
      {"RC", kDefinitions, &R::Reconcile},
      {"AS AU DQ RM SU", kInformation, &R::HandleInformation, kInformation, &R::HandleInformationEnd},
      {"TT TP RE", kInformation, &R::HandleTitle},
      {"WP", kInformation, &R::HandleWallpaper},
      {"FO", kInformation, &R::HandleHeader, kGenerated, &R::HandleHeaderEnd},
      {"HE", kInformation | kCellFormat, &R::HandleHeader, kGenerated, &R::HandleHeaderEnd},
  };
  constexpr auto indexOf = [](CodeWord word) { return ((word >> 8) - 'A') * 26 + (word & 0xFF) - 'A'; };
  static constexpr auto kForms = [&] {
    std::array<CodeForm, 26 * 26> forms{};
    for (const Family& family : kVocabulary) {
      for (size_t at = 0; at < family.words.size(); at += 3) {
        const CodeWord each = MakeWord(family.words[at], family.words[at + 1]);
        forms[indexOf(each)] = {each, family.classes, family.read, family.endClasses, family.readEnd};
      }
    }
    return forms;
  }();
  return word && kForms[indexOf(word)].word ? &kForms[indexOf(word)] : nullptr;
}

From_TMF31::From_TMF31(const flt::FilterStartInfo& start)
    : CFromFilter(start),
      sendsComments_(flt::FltOptGetInt(start.options, "Comments", 1)),
      sendsIds_(flt::FltOptGetInt(start.options, "RecID", 1)),
      failsWithoutInclude_(flt::FltOptGetInt(start.options, "FailFNF", 0)),
      passesIncludes_(flt::FltOptGetInt(start.options, "StyleSheet", 0) == -1),
      isStyleSheet_(flt::FltOptGetInt(start.options, "StyleSheet", 0) && !passesIncludes_),
      defaultMode_(isStyleSheet_ ? FLTDEF_REPLACE : FLTDEF_DEFAULT),
      positionLink_(flt::FltOptGetStr(start.options, "PosLink")),
      indexFields_{{flt::FltOptGetStr(start.options, "IxFieldNone", "Index None")},
                   {flt::FltOptGetStr(start.options, "IxFieldAll", "Index All")}},
      in_([this](uint32_t message) { ReportProblem(message); }) {}

int32_t From_TMF31::Parse(const std::string& path) {
  textState_ = {};
  heading_ = {};
  code_.clear();
  openIndexField_.reset();
  isLinkRejected_ = false;
  includedFileCount_ = 0;
  ++sourceCount_;
  acceptsVersion31Objects_ = SendCode(TF_OK_31_OBJECT) == 0;
  const int32_t result = flt::CatchExceptions(
      Tool(), [&] { return ReadFile(path, isStyleSheet_ ? kTopOfDefinitions : kTopOfFlatFile); });
  FreeCapture();
  return result;
}

// Reads the flat file or an included one. Returns an error if an included file doesn't exist, or if the file
// is in UTF-16 or contains a zero byte. After other errors, the conversion ends with an exception.
int32_t From_TMF31::ReadFile(const std::string& path, uint32_t allowedClasses) {
  const flt::WatchedFile watched(path);
  BufferedTextReader source;
  if (const int error = source.Open(path)) {
    const bool isMissing = error == platform::kFileNotFound || error == platform::kPathNotFound;
    if (isMissing && !files_.empty() && !failsWithoutInclude_) return TFERR_NOT_FOUND;
    FltLogMessage(isMissing ? msg::kSourceNotFound : msg::kCannotOpenSource,
                  {path, error, FileErrorText(error)});
    flt::Fail(isMissing ? TFERR_NOT_FOUND : TFERR_FILE);
  }
  std::vector<BufferedTextReader*> files = files_;
  files.push_back(&source);
  const ScopedValue including(files_, std::move(files));
  const ScopedValue current(in_.source, &source);
  SetLogSource(Locate(0));
  if (source.IsUtf16()) {
    ReportProblem(msg::kNoUnicode);
    return TFERR_FILE;
  }
  ReadScope({Scope::kFile, allowedClasses});
  if (allowedClasses & kRecord) EndParagraph();

  if (const int error = source.GetReadError()) {
    FltLogMessage(msg::kCannotReadSource, {source.GetPath(), error, FileErrorText(error)});
    flt::Fail(TFERR_FILE);
  }
  if (watched.HasChanged())
    flt::Fail(FailWithReason(TFERR_FILE, common::FormatPrintf(GetString(msg::kChangedWhileRead), {path})));
  if (source.replacedCount > 0) FltLogMessage(msg::kLostCharacters, {source.replacedCount});
  if (!source.HasZeroByte()) return 0;
  ReportProblem(msg::kZeroByte);
  ReportProblem(msg::kNoUnicode);
  return TFERR_FILE;
}

void From_TMF31::ReadScope(Scope scope) {
  const ScopedValue current(scope_, &scope);
  const ScopedValue deeper(depth_, depth_ + 1);
  BufferedTextReader& source = *in_.source;
  for (int c; !scope.hasEnded && (c = source.Peek()) != BufferedTextReader::kEnd; source.Release()) {
    if (c == '<' && source.Peek(1) != '<') {
      ReadCode();
    } else if (c >= ' ') {
      ReadText();
    } else {
      if (c != '\t' && c != '\r' && c != '\n') ReportProblem(msg::kBadCharacter);
      source.Skip();
    }
  }
}

void From_TMF31::ReadSubDocument(Scope::Kind kind, uint32_t allowedClasses, TFCODE end) {
  const ScopedValue own(textState_, {});
  ReadScope({kind, allowedClasses});
  EndParagraph();
  if (end != TF_NONE) SendCode(end);
}

std::shared_ptr<From_TMF31::SavedText> From_TMF31::CaptureText(uint32_t allowedClasses) {
  BufferedTextReader& source = *in_.source;
  const uint64_t startOffset = source.GetOffset();
  const ScopedValue whole(source.keepsAll, true);
  const ScopedValue keeping(savedTextState_, kKeeping);
  SendCode(TF_DISABLE);
  ReadSubDocument(Scope::kNoteText, allowedClasses, TF_ENABLE);
  return std::make_shared<SavedText>(source, startOffset, capturedText_);
}

// Reads a saved text and sends its codes. Errors aren't reported, because this was already done when the text
// was saved.
void From_TMF31::SendSavedText(SavedText& text, uint32_t allowedClasses, TFCODE end) {
  // Limit the size of a record. Otherwise, a small file could insert the same text any number of times.
  constexpr uint64_t kMaxRepeatedBytes = 64 << 20;
  const bool wasAllowed = repeatedBytes_ <= kMaxRepeatedBytes;
  repeatedBytes_ += text.source.GetSize();
  if (repeatedBytes_ > kMaxRepeatedBytes) {
    const tagFLTPOSINFO position = Locate(in_.source->GetOffset());
    if (wasAllowed) FltLogMessage(msg::kTooMuchRepeated, &position, {kMaxRepeatedBytes >> 20});
    if (end != TF_NONE) SendCode(end);
    return;
  }
  const ScopedValue current(in_.source, &text.source);
  const ScopedValue captured(capturedText_, text.captured);
  const ScopedValue sending(savedTextState_,
                            end == TF_NONE ? std::max(savedTextState_, kInserting) : kInNamedPopup);
  // If the text inserts itself, it is already being read. In this case, reading must continue at the same
  // position afterward.
  const uint64_t position = text.source.GetOffset();
  text.source.Rewind();
  ReadSubDocument(Scope::kNoteText, allowedClasses, end);
  text.source.Seek(position);
}

// Sends the text before the next code, up to the first letter that needs a different font.
void From_TMF31::ReadText() {
  BufferedTextReader& source = *in_.source;
  const uint64_t startOffset = source.GetOffset();
  const bool canChangeFont = scope_->openClasses & kCharacter;
  uint8_t characterSet = textState_.characterSet;
  std::string text;
  while (text.size() < kMaxRunLength) {
    const int next = source.Peek();
    if (next < ' ' || (next == '<' && source.Peek(1) != '<')) break;
    size_t length = next == '<' ? 2 : 1;
    constexpr int kFirstForeign = 0x80, kFirstAccent = 0x300, kLastAccent = 0x36F;
    // Nearly all characters don't need to be converted, and reading would otherwise take four times as long.
    if (next < kFirstForeign && characterSet == 0 && source.Peek(length) < kFirstAccent) {
      text += static_cast<char>(next);
      source.Skip(length);
      continue;
    }
    auto code = static_cast<char32_t>(next);
    std::string form;
    bool isKnown =
        platform::AppendTransliterated(code, &form, text.empty() ? source.GetPrevious() : text.back());
    // Some programs store "é" as "e" and an accent.
    for (int accent; (accent = source.Peek(length)) >= kFirstAccent && accent <= kLastAccent; ++length)
      platform::AppendTransliterated(static_cast<char32_t>(accent), &form);
    const bool isForeign = platform::FromUnicode(code, 0) == 0, isLeftOut = isKnown && form.empty();
    if (!isForeign) code = platform::ToUnicode(static_cast<uint8_t>(form[0]));
    if (!isLeftOut && (characterSet || (isForeign && canChangeFont))) {
      const std::optional<flt::ForeignCharacter> foreign = flt::FltFindForeignCharacter(code, characterSet);
      const uint8_t neededSet = flt::FltNextCharacterSet(code, foreign, characterSet);
      if (neededSet != characterSet && !text.empty()) break;
      characterSet = neededSet;
      if (foreign) form = foreign->byte, isKnown = true;
    }
    if (!isKnown) form = '?', ++source.replacedCount;
    text += form;
    source.Skip(length);
  }
  if (text.empty()) return;  // there were only characters that are left out
  if (scope_->openClasses & kText) {
    SendCharacterFormat(characterSet);
    WriteString(text);
  } else if (text.find_first_not_of(' ') != text.npos) {
    RejectText(startOffset);
  }
}

// Reports text at a position where none is allowed. If a file begins with text and contains no records, it
// can't be a flat file. In this case, the conversion ends with a single message.
void From_TMF31::RejectText(uint64_t startOffset) {
  if (code_.empty() && !isStyleSheet_ && !HasRecordAhead()) {
    ReportProblem(msg::kNoFlatFile, startOffset, {in_.source->GetPath()});
    flt::Fail(TFERR_FORMAT);
  }
  ReportProblem(msg::kNoTextAllowed, startOffset);
}

// Reports whether the rest of the file contains records. Codes that include other files count as well,
// because these may contain records.
bool From_TMF31::HasRecordAhead() {
  BufferedTextReader& source = *in_.source;
  for (size_t at = 0; source.Peek(at) != BufferedTextReader::kEnd; ++at) {
    if (source.Peek(at) != '<' || IsInName(source.Peek(at + 3))) continue;
    const int first = source.Peek(at + 1), second = source.Peek(at + 2);
    if ((first == 'R' && second == 'D') || (first == 'F' && second == 'I')) return true;
  }
  return false;
}

bool From_TMF31::IsCodeNext() {
  BufferedTextReader& source = *in_.source;
  const bool isEnd = source.Peek(1) == '/';
  return source.Peek() == '<' && IsCapital(source.Peek(1 + isEnd)) && IsCapital(source.Peek(2 + isEnd)) &&
         !IsInName(source.Peek(3 + isEnd));
}

void From_TMF31::ReadCode() {
  BufferedTextReader& source = *in_.source;
  const uint64_t startOffset = source.GetOffset();
  const bool isEnd = source.Peek(1) == '/';
  const int first = source.Peek(1 + isEnd), second = source.Peek(2 + isEnd);
  if (!IsCodeNext()) {
    ReportProblem(msg::kNotACode, startOffset);
    source.Skip();
    if (!(scope_->openClasses & kText)) return;
    SendCharacterFormat();
    WriteString("<");
    return;
  }
  code_ = isEnd ? "/" : "";
  code_ += {static_cast<char>(first), static_cast<char>(second)};
  source.Skip(3 + isEnd);
  const CodeForm* form = FindCode(MakeWord(static_cast<char>(first), static_cast<char>(second)));
  if (!form || (isEnd && !form->endClasses)) return ReportProblem(msg::kNoSuchCode, startOffset);
  if (!((isEnd ? form->endClasses : form->classes) & (scope_->openClasses | kEverywhere)))
    return RejectCode(*form, startOffset);
  try {
    (this->*(isEnd ? form->readEnd : form->read))(form->word);
  } catch (const BadCode& bad) {
    ReportProblem(bad.messageId, bad.messageId == msg::kNotValidHere ? startOffset : source.GetOffset());
    listedCode_.clear();
    SkipCode(startOffset);
  }
}

void From_TMF31::RejectCode(const CodeForm& form, uint64_t startOffset) {
  if (form.word == "RD"_w && isStyleSheet_) {
    ReportProblem(msg::kRecordInStyleSheet, startOffset);
    flt::Fail(TFERR_FORMAT);
  }
  if (form.word == "RD"_w && scope_->kind != Scope::kFile) {
    ReportProblem(msg::kEndedByRecord, startOffset);
    in_.source->Seek(startOffset);
    scope_->hasEnded = true;
    return;
  }
  ReportProblem(msg::kNotValidHere, startOffset);
  SkipCode(startOffset);
  if (form.word == "CM"_w) in_.source->SkipThrough({"</CM>"});
}

// Skips an invalid code. The reason may be that a quotation mark in a name wasn't typed twice. Therefore, a
// quotation mark ends a name only if a delimiter follows it. If another code or line begins before the name
// ends, the invalid code ends at its first ">".
void From_TMF31::SkipCode(uint64_t startOffset) {
  BufferedTextReader& source = *in_.source;
  source.Seek(startOffset);
  bool isQuoted = false;
  std::optional<uint64_t> firstEnd;
  for (int c; (c = source.Peek()) != BufferedTextReader::kEnd && c != '\n';) {
    if (isQuoted && firstEnd && IsCodeNext()) break;
    source.Skip();
    if (c == '"') isQuoted = !isQuoted || !in_.IsDelimiterNext();
    if (c != '>') continue;
    if (!isQuoted) return;
    if (!firstEnd) firstEnd = source.GetOffset();
  }
  if (firstEnd) source.Seek(*firstEnd);
}

// Reads the end of a code that begins a separate text, such as a popup, or includes a file. Throws BadCode if
// such texts are nested too deeply.
//
// After this call, handlers must not throw BadCode. The reader would then go back to the beginning of the
// code, but the text before the current position may have been discarded.
void From_TMF31::CloseAndEnterScope() {
  if (depth_ >= kMaxDepth) throw BadCode{msg::kNotValidHere};
  Close();
}

void From_TMF31::EndScope(Scope::Kind kind) {
  if (scope_->kind != kind) throw BadCode{msg::kNotValidHere};
  Close();
  scope_->hasEnded = true;
}

Formats From_TMF31::ReadFormatList(uint32_t classes, Formats formats) {
  formats.mode = defaultMode_;
  while (const CodeWord word = in_.ReadWord(kSeparator)) {
    listedCode_ = GetLetters(word);
    const CodeForm* form = FindCode(word);
    switch (form ? form->classes & classes : 0) {
      case kCharacter:
        ReadCharacterCode(word, in_, formats);
        break;
      case kParagraph:
        ReadParagraphCode(word, in_, formats);
        break;
      case kTableFormat:
        ReadTableCode(word, in_, formats);
        break;
      case kCellFormat:
        ReadCellCode(word, in_, formats);
        break;
      default:
        throw BadCode{msg::kNotValidWithin};
    }
  }
  listedCode_.clear();
  in_.Accept(kSeparator);  // ignore a separator at the end of the list
  return formats;
}

std::optional<std::u32string_view> From_TMF31::SkipThrough(
    std::initializer_list<std::string_view> terminators, size_t* foundIndex) {
  const std::optional<std::u32string_view> skipped = in_.source->SkipThrough(terminators, foundIndex);
  if (!skipped) ReportProblem(msg::kCommentNotEnded);
  return skipped;
}

// Returns the full path of a file that a code names, even if the file doesn't exist. Also registers the file
// as a source, so that no output can replace it.
std::string From_TMF31::FindFile(const std::string& name) const {
  const std::string folder = platform::GetDir(in_.source->GetPath());
  std::string path = platform::FindForeignPath(folder, name);
  if (path.empty()) path = std::filesystem::path(folder) / platform::ToNativePath(name);
  flt::GetInputAndOutputFiles(Tool()).AddReadFile(path);
  return path;
}

bool From_TMF31::MayIncludeFile(const std::string& path) const {
  return flt::GetInputAndOutputFiles(Tool()).referencedFiles.MayIncludeFile(files_[0]->GetPath(), path);
}

void From_TMF31::AddIncludedFile(const std::string& path) const {
  flt::GetInputAndOutputFiles(Tool()).referencedFiles.AddIncludedFile(files_[0]->GetPath(), path);
}

tagFLTPOSINFO From_TMF31::Locate(uint64_t offset) {
  tagFLTPOSINFO position = in_.source->Locate(offset);
  position.programLink = TextOrNull(positionLink_);
  position.percent = files_[0]->GetPercent();
  return position;
}

int32_t From_TMF31::GetPositionInfo(tagFLTPOSINFO* position) {
  if (!in_.source) return TFERR_NOT_HANDLED;
  *position = Locate(in_.source->GetOffset());
  return 0;
}

void From_TMF31::ReportProblem(uint32_t messageId, uint64_t offset) {
  if (messageId == msg::kBadCharacter) return ReportProblem(messageId, offset, {in_.source->Peek()});
  ReportProblem(messageId, offset, {listedCode_.empty() ? code_ : listedCode_, code_});
}

void From_TMF31::ReportProblem(uint32_t messageId, uint64_t offset, flt::Inserts inserts) {
  if (savedTextState_ > kKeeping) return;
  const tagFLTPOSINFO position = Locate(offset);
  FltLogMessage(messageId, &position, inserts);
}

void From_TMF31::ReportProgress() {
  const tagFLTPOSINFO position = Locate(in_.source->GetOffset());
  SendStatus(position.percent, &position);
}

// Sends the current format if it has changed. `characterSet` is the character set of the following text: 0
// for Windows-1252, or one of the sets of `flt::ForeignCharacter`.
void From_TMF31::SendCharacterFormat(uint8_t characterSet) {
  constexpr int32_t kScriptOffset = 60;  // twips
  textState_.isLineEmpty = false;
  const bool isSetChanged = std::exchange(textState_.characterSet, characterSet) != characterSet;
  if (!std::exchange(textState_.isCharacterChanged, false) && !isSetChanged) return;
  flt::CFltChar format = textState_.formats.character;
  if (characterSet == flt::kRaisedCharacters || characterSet == flt::kLoweredCharacters) {
    format.setOffset(characterSet == flt::kRaisedCharacters ? -kScriptOffset : kScriptOffset);
    // If the size comes from a style, it isn't known here.
    if (format.mask & TAVCHAR_SIZE) format.setPoints(format.fontSize * 3 / 4);
  } else if (characterSet) {
    format.setForeignFont(characterSet);
  }
  SendCode(TF_CHARFORMAT, &format);
}

// Ends a paragraph. If the line is empty, a new character format must be sent now, because the font
// determines the height of the line. Otherwise, the format is sent together with the next text.
void From_TMF31::EndParagraph() {
  if (textState_.isLineEmpty || textState_.characterSet) SendCharacterFormat();
  textState_.isLineEmpty = true;
  if (!std::exchange(textState_.isParagraphChanged, false)) return;
  const tagTAVPARA format = textState_.formats.GetPara();
  textState_.formats.para = {};
  textState_.formats.borders = {};
  if (format.mask) SendCode(TF_PARAFORMAT, &format);
}

}  // namespace flat
