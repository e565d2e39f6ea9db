/*
 * Reads a flat text file as a stream of codes and text and sends both to a receiver. Parse resets
 * the state and calls ReadFile, whose ReadLevel loop hands each piece to ReadCode or ReadText;
 * ReadCode finds the handler in a table and checks that the innermost level admits the code.
 * Handlers that contain text call ReadLevel again, so nesting in the file is nesting of calls.
 * They share in_.source, level_, running_ and kept_, which are swapped for a scope and put back on
 * the way out. A faulty parameter is thrown as BadCode and caught in ReadCode, which reports it,
 * skips that code and goes on.
 */
#include "filters/flat/reading/reader.h"

#include <array>
#include <filesystem>

#include "filters/flat/flat.enu.h"
#include "filters/kit/run_files.h"
#include "filters/kit/strings.enu.h"
#include "platform/foreign_path.h"
#include "platform/path.h"

namespace flat {
namespace {

// Text goes to the receiver in pieces of at most 1024 bytes, and at most 100 levels may lie in
// each other, which bounds the depth of the calls.
constexpr size_t kLongestRun = 1024, kDeepest = 100;

// Sets a variable for as long as this lives.
template <class T>
class Scoped {
 public:
  // The old value comes back on every way out, exceptions included. Several of these in one block
  // are undone in reverse order.
  Scoped(T& variable, T value) : variable_(variable), before_(std::exchange(variable, std::move(value))) {}
  ~Scoped() { variable_ = std::move(before_); }

 private:
  T& variable_;
  T before_;
};

}  // namespace

// Judges by the first 64 KB, without byte order mark and leading blanks. "<RD>" gives yes; "<html"
// and "<RDX" give no. A well-formed code that is not among the six, such as "<BD>", is left to the
// search for a zero byte.
ISMYFILE IsFlatFile(const flt::FileCall& call) {
  constexpr size_t kLooked = 8091;
  const std::optional<std::string> start = flt::ReadFileStart(call.file, 64 << 10);
  if (!start) return ISMYFILE_UNDECIDED;
  std::string_view text = *start;
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  while (!text.empty() && static_cast<uint8_t>(text[0]) <= ' ') text.remove_prefix(1);
  if (text.starts_with('<')) {
    if (text.size() < 3 || !IsCapital(text[1]) || !IsCapital(text[2])) return ISMYFILE_NO;
    if (text.size() > 3 && IsSymbol(static_cast<uint8_t>(text[3]))) return ISMYFILE_NO;
    for (const Word word : {"CM"_w, "DI"_w, "FO"_w, "HE"_w, "RD"_w, "VI"_w})
      if (word == MakeWord(text[1], text[2])) return ISMYFILE_YES;
  }
  // If there is no zero byte, find returns npos, which is not below kLooked, so the answer stays
  // undecided.
  return text.find('\0') < kLooked ? ISMYFILE_NO : ISMYFILE_UNDECIDED;
}

// The table is built at compile time, so finding a code is a single array access. The pointer
// stays valid for the whole run.
const From_TMF31::CodeForm* From_TMF31::FindCode(Word word) {
  using R = From_TMF31;
  // The words of a family are two letters each with one space between them. The classes say where
  // a code is admitted, separately for its beginning and its end; without endClasses it has no end
  // form.
  struct Family {
    std::string_view words;
    uint32_t classes;
    Handler read;
    uint32_t endClasses = 0;
    Handler readEnd = nullptr;
  };
  // Entries with a null handler exist for ReadList alone. Their classes must not be open in any
  // level, since ReadCode calls the handler without a check.
  static constexpr Family kVocabulary[] = {
      {"CM", kComment, &R::Comment},
      {"IF", kEverywhere, &R::Condition, kEverywhere, &R::Nothing},
      {"EI", kEverywhere, &R::OtherBranch},
      {"DI", kHead, &R::Include},
      {"FI", kEverywhere, &R::Include},
      {"VI", kEverywhere, &R::Version},
      {"UX", kEverywhere, &R::Extension},
      {"CL UG MS UR", kDefinitions, &R::Obsolete},
      {"IA OM", kRecord, &R::Unsupported},

      {"RD", kRecord, &R::Record},
      {"BH EH", kRecord | kCellEnd, &R::Heading},
      {"CR HS PP SE TB", kLine, &R::Break},
      {"HR", kLine | kCellFormat, &R::Break},
      {"PB", kPage, &R::Break},
      {"CH", kText, &R::Character},
      {"BC BD CD FC FT HD ID IT OU PT RP SB SH SO SP UN", kCharacter, &R::CharacterFormat},
      {"SS", kCharacter, &R::CharacterFormat, kCharacter, &R::CharacterFormat},
      {"LH LS LW NL NP TS", kParagraph, &R::ParagraphFormat},
      {"AP BP IN", kParagraph | kTableFormat, &R::ParagraphFormat},
      {"KN KT", kParagraph | kCellFormat, &R::ParagraphFormat},
      {"BR JU SD", kParagraph | kTableFormat | kCellFormat, &R::ParagraphFormat},
      {"HG VG", kTableFormat, nullptr},
      {"HC HI MD MR VA", kCellFormat, nullptr},
      {"LV", kRecord | kCellEnd, &R::Apply},
      {"PS", kStyle, &R::Apply},
      {"CS", kStyle, &R::Apply, kStyle, &R::EndApplied},
      {"FD PN", kField, &R::Apply, kField, &R::EndApplied},
      {"IX", kField, &R::IndexField, kField, &R::IndexField},
      {"GR", kGroup | kHead, &R::Mark},
      {"BK JD", kAnchor, &R::Mark},
      {"GA GD GF GI GM GP GQ GT", kGenerated, &R::Generated},
      {"OB", kObject, &R::PlaceObject},
      {"TA", kTable, &R::Table, kTableBody, &R::EndTable},
      {"RO", kTableBody, &R::Row, kTableBody, &R::Nothing},
      {"CE", kTableBody, &R::Cell, kCellEnd, &R::EndCell},

      {"JL", kLink, &R::JumpLink, kLink, &R::EndLink},
      {"OL", kLink, &R::ObjectLink, kLink, &R::EndLink},
      {"PW", kLink, &R::PopupLink, kLink, &R::EndLink},
      {"DL ML PX SL WW", kLink, &R::NamedLink, kLink, &R::EndLink},
      {"PL", kLink, &R::ProgramLink, kLink, &R::EndLink},
      {"QL", kLink, &R::QueryLink, kLink, &R::EndLink},
      {"EN", kLink, &R::EndNoteLink, kLink, &R::EndLink},
      {"UL", kLink, &R::Extension, kLink, &R::EndLink},
      {"EL", kLink, &R::EndLink, kLink, &R::EndLink},
      {"NT", kNote, &R::Note, kNoteEnd, &R::EndNote},
      {"DP", kNote | kInformation, &R::Note, kNoteEnd, &R::EndNote},
      {"DD", kNote | kInformation, &R::Capture, kNoteEnd, &R::EndNote},
      {"LT", kPopupEnd, &R::EndPopup},
      {"DW", kRecord | kText, &R::Replay},

      {"LN", kDefinitions, &R::Levels},
      {"LE PA", kDefinitions, &R::ParagraphStyle},
      {"ST PD", kDefinitions, &R::CharacterStyle},
      {"FE", kDefinitions, &R::Field},
      {"OD", kDefinitions, &R::Object},
      {"QT", kDefinitions, &R::QueryTemplate},
      {"XX", kDefinitions | kRecord, &R::RemoveOrRename},
      {"RN", kDefinitions, &R::RemoveOrRename},
      {"DF", kDefinitions, &R::Font},
      {"HL", kDefinitions, &R::HitList},
      {"PR", kDefinitions, &R::Partition},
      {"RC", kDefinitions, &R::Reconcile},
      {"AS AU DQ RM SU", kInformation, &R::Information, kInformation, &R::EndInformation},
      {"TT TP RE", kInformation, &R::Title},
      {"WP", kInformation, &R::Wallpaper},
      {"FO", kInformation, &R::Header, kGenerated, &R::EndHeader},
      {"HE", kInformation | kCellFormat, &R::Header, kGenerated, &R::EndHeader},
  };
  // For RD this gives 17 * 26 + 3 = 445, out of 676 places. Both letters must be capitals, or the
  // place lies elsewhere.
  constexpr auto placeOf = [](Word word) { return ((word >> 8) - 'A') * 26 + (word & 0xFF) - 'A'; };
  static constexpr auto kForms = [&] {
    std::array<CodeForm, 26 * 26> forms{};
    for (const Family& family : kVocabulary) {
      for (size_t at = 0; at < family.words.size(); at += 3) {
        const Word each = MakeWord(family.words[at], family.words[at + 1]);
        forms[placeOf(each)] = {each, family.classes, family.read, family.endClasses, family.readEnd};
      }
    }
    return forms;
  }();
  // The test of word comes first, as a zero word would give a negative place. An unused place
  // holds a zero word too and counts as not found.
  return word && kForms[placeOf(word)].word ? &kForms[placeOf(word)] : nullptr;
}

// A StyleSheet option of -1 turns on passesIncludes_ alone; any other value but 0 makes the input
// a style sheet, whose definitions replace existing ones by default. The members build on each
// other, so passesIncludes_, isStyleSheet_ and usualMode_ have to be declared in that order.
From_TMF31::From_TMF31(const flt::FilterStart& start)
    : CFromFilter(start),
      sendsComments_(flt::FltOptGetInt(start.options, "Comments", 1)),
      sendsIds_(flt::FltOptGetInt(start.options, "RecID", 1)),
      failsWithoutInclude_(flt::FltOptGetInt(start.options, "FailFNF", 0)),
      passesIncludes_(flt::FltOptGetInt(start.options, "StyleSheet", 0) == -1),
      isStyleSheet_(flt::FltOptGetInt(start.options, "StyleSheet", 0) && !passesIncludes_),
      usualMode_(isStyleSheet_ ? FLTDEF_REPLACE : FLTDEF_DEFAULT),
      positionLink_(flt::FltOptGetStr(start.options, "PosLink")),
      indexFields_{{flt::FltOptGetStr(start.options, "IxFieldNone", "Index None")},
                   {flt::FltOptGetStr(start.options, "IxFieldAll", "Index All")}},
      in_([this](uint32_t message) { Report(message); }) {}

// Runs once for each file. What is not reset here, such as the named popups and whether an index
// field has been defined, carries over from the file before.
int32_t From_TMF31::Parse(const std::string& path) {
  running_ = {};
  heading_ = {};
  code_.clear();
  openIndexField_.reset();
  isLinkRefused_ = false;
  included_ = 0;
  ++parsed_;
  // Asked before any reading, because PlaceObject chooses its code by the answer.
  takesOlderObjects_ = SendCode(TF_OK_31_OBJECT) == 0;
  const int32_t result = flt::Guarded(
      Tool(), [&] { return ReadFile(path, isStyleSheet_ ? kTopOfDefinitions : kTopOfFlatFile); });
  FreeCapture();
  return result;
}

// A file that is not there, or that a zero byte has ended, is the result. Other failures end the conversion.
int32_t From_TMF31::ReadFile(const std::string& path, uint32_t open) {
  // Set up before the file is opened, so that HasChanged covers the whole time of reading.
  const flt::WatchedFile watched(path);
  Source source;
  if (const int error = source.Open(path)) {
    const bool isMissing = error == platform::kFileNotFound || error == platform::kPathNotFound;
    // files_ is empty only for the outermost file. A missing include is handed back to the caller,
    // unless the FailFNF option is set.
    if (isMissing && !files_.empty() && !failsWithoutInclude_) return TFERR_NOT_FOUND;
    FltLogMessage(isMissing ? msg::kSourceNotFound : msg::kCannotOpenSource, {path, error});
    flt::Fail(isMissing ? TFERR_NOT_FOUND : TFERR_FILE);
  }
  // source is a local, and its address is in files_ and in_ only while the two guards below live.
  // They are destroyed before it.
  std::vector<Source*> files = files_;
  files.push_back(&source);
  const Scoped including(files_, std::move(files));
  const Scoped current(in_.source, &source);
  // Locate takes the percentage from files_[0], so this has to wait until the list is in place.
  LogSource(Locate(0));
  ReadLevel({Level::kFile, open});
  // The last paragraph has no code behind it that would send its format.
  if (open & kRecord) EndParagraph();

  // The level also ends when reading fails, so only this check tells a broken file from a complete
  // one.
  if (const int error = source.GetReadError()) {
    FltLogMessage(msg::kCannotReadSource, {source.GetPath(), error});
    flt::Fail(TFERR_FILE);
  }
  if (watched.HasChanged())
    flt::Fail(FailBecause(TFERR_FILE, common::FormatPrintf(String(msg::kChangedWhileRead), {path})));
  if (const size_t lost = source.GetLostCount()) FltLogMessage(msg::kLostCharacters, {lost});
  if (!source.HasMetZero()) return 0;
  Report(msg::kZeroByte);
  Report(msg::kNoUnicode);
  return TFERR_FILE;
}

void From_TMF31::ReadLevel(Level level) {
  // level_ points to this call's own copy. Handlers change open and hasEnded through it, and so
  // affect the innermost level only.
  const Scoped current(level_, &level);
  const Scoped deeper(depth_, depth_ + 1);
  Source& source = *in_.source;
  // What has been read is released only between two steps, since ReadCode may still seek back to
  // the start of its code.
  for (int c; !level.hasEnded && (c = source.Peek()) != Source::kEnd; source.Release()) {
    if (c == '<' && source.Peek(1) != '<') {
      ReadCode();
    } else if (c >= ' ') {
      ReadText();
    } else {
      // Tabs and line ends are dropped in silence: a line break in the file is not even a space.
      // Other control characters are dropped with a message.
      if (c != '\t' && c != '\r' && c != '\n') Report(msg::kBadCharacter);
      source.Skip();
    }
  }
}

void From_TMF31::ReadSubDocument(Level::Kind kind, uint32_t open, TFCODE end) {
  // The text starts with formats of its own. Those outside, with any change still waiting to be
  // sent, come back afterwards.
  const Scoped own(running_, {});
  ReadLevel({kind, open});
  // Sends the last paragraph's format before the closing code, while the text's own formats are
  // still in force.
  EndParagraph();
  if (end != TF_NONE) SendCode(end);
}

std::shared_ptr<From_TMF31::KeptText> From_TMF31::KeepText(uint32_t open) {
  Source& source = *in_.source;
  const uint64_t start = source.Tell();
  // Without this the loop in ReadLevel would release the text as it goes, and it could not be
  // copied from start.
  const Scoped whole(source.keepsAll, true);
  const Scoped keeping(kept_, kKeeping);
  // The text is read in full to find its end and to report its errors, while the receiver is told
  // to ignore what it gets. TF_ENABLE follows as the end of the sub-document.
  SendCode(TF_DISABLE);
  ReadSubDocument(Level::kNoteText, open, TF_ENABLE);
  // The capture goes along, so that a DW in this text replays what was captured now and not what
  // is captured when it is sent.
  return std::make_shared<KeptText>(source, start, captured_);
}

// What is wrong in it has been said when it was kept.
void From_TMF31::SendKept(KeptText& text, uint32_t open, TFCODE end) {
  constexpr uint64_t kMostRepeated = 64 << 20;  // a small file can ask for it any number of times
  // With 60 MB sent and a text of 10 MB, the sum passes 64: the text is dropped with a message.
  // The sum only grows until the next record, so later ones are dropped in silence.
  const bool wasAllowed = repeated_ <= kMostRepeated;
  repeated_ += text.source.GetSize();
  if (repeated_ > kMostRepeated) {
    const tagFLTPOSINFO position = Locate(in_.source->Tell());
    // Logged directly, because Report says nothing while kept text is being sent.
    if (wasAllowed) FltLogMessage(msg::kTooMuchRepeated, &position, {kMostRepeated >> 20});
    // The caller has opened something at the receiver already, and this closes it.
    if (end != TF_NONE) SendCode(end);
    return;
  }
  const Scoped current(in_.source, &text.source);
  const Scoped captured(captured_, text.captured);
  // Both values lie above kKeeping, which silences Report. The max keeps a replay inside a named
  // popup from lifting the rule that each popup is sent there only once.
  const Scoped sending(kept_, end == TF_NONE ? std::max(kept_, kInserting) : kInNamedPopup);
  // A text that is reached again from within itself shares one source, so the outer reading must
  // find its place as it left it.
  const uint64_t place = text.source.Tell();  // it may lead to itself
  text.source.Rewind();
  ReadSubDocument(Level::kNoteText, open, end);
  text.source.Seek(place);
}

void From_TMF31::ReadText() {
  Source& source = *in_.source;
  const uint64_t start = source.Tell();
  char run[kLongestRun];
  size_t length = 0;
  while (length < kLongestRun) {
    // Limited to what is left of the run, so the copy below cannot overflow it.
    const std::string_view ahead = source.Ahead().substr(0, kLongestRun - length);
    size_t plain = 0;
    while (plain < ahead.size() && static_cast<uint8_t>(ahead[plain]) >= ' ' && ahead[plain] != '<') ++plain;
    length += ahead.copy(run + length, plain);
    source.Skip(plain);
    // All that lay ahead was plain, so there may be more. At the end of the source nothing lies
    // ahead, plain is 0, and the loop can leave.
    if (plain == ahead.size() && plain > 0) continue;
    if (source.Peek() != '<' || source.Peek(1) != '<') break;
    // A doubled bracket stands for one: a<<b gives a<b. A single one begins a code and ends the
    // run.
    run[length++] = '<';
    source.Skip(2);
  }
  const std::string_view text(run, length);
  if (level_->open & kText) {
    SendCharacterFormat();
    WriteString(text);
  } else if (text.find_first_not_of(' ') != text.npos) {
    RefuseText(start);
  }
}

// A file that begins with text and goes on without records is something else: one message says so.
void From_TMF31::RefuseText(uint64_t start) {
  // An empty code_ means that no code has been met yet. Once there was one, stray text is only
  // reported.
  if (code_.empty() && !isStyleSheet_ && !HasRecordAhead()) {
    Report(msg::kNoFlatFile, start, {in_.source->GetPath()});
    flt::Fail(TFERR_FORMAT);
  }
  Report(msg::kNoTextAllowed, start);
}

// Or another file that may have one.
bool From_TMF31::HasRecordAhead() {
  Source& source = *in_.source;
  // Looks through the whole rest of the source for RD or FI. The fourth character matters, as <RDX
  // is not a record.
  for (size_t at = 0; source.Peek(at) != Source::kEnd; ++at) {
    if (source.Peek(at) != '<' || IsSymbol(source.Peek(at + 3))) continue;
    const int first = source.Peek(at + 1), second = source.Peek(at + 2);
    if ((first == 'R' && second == 'D') || (first == 'F' && second == 'I')) return true;
  }
  return false;
}

void From_TMF31::ReadCode() {
  Source& source = *in_.source;
  const uint64_t start = source.Tell();
  // Used as a number as well: the slash of an end code moves the letters by one.
  const bool isEnd = source.Peek(1) == '/';
  const int first = source.Peek(1 + isEnd), second = source.Peek(2 + isEnd);
  if (!IsCapital(first) || !IsCapital(second) || IsSymbol(source.Peek(3 + isEnd))) {
    Report(msg::kNotACode, start);
    // Only the bracket is passed. In "a < b" it is written as text, and the rest is read as text
    // in the next step.
    source.Skip();
    if (!(level_->open & kText)) return;
    SendCharacterFormat();
    WriteString("<");
    return;
  }
  source.Skip(1);
  // Kept for messages, with the slash of an end code. RefuseText also takes it as the sign that a
  // code has been met.
  code_ = source.Ahead().substr(0, 2 + isEnd);
  source.Skip(2 + isEnd);
  const CodeForm* form = FindCode(MakeWord(static_cast<char>(first), static_cast<char>(second)));
  if (!form || (isEnd && !form->endClasses)) return Report(msg::kNoSuchCode, start);
  // One common class is enough. Codes of kEverywhere pass whatever the level has open.
  if (!((isEnd ? form->endClasses : form->classes) & (level_->open | kEverywhere)))
    return Refuse(*form, start);
  try {
    (this->*(isEnd ? form->readEnd : form->read))(form->word);
  } catch (const BadCode& bad) {
    // A code in the wrong place is reported at its start, a wrong parameter where reading stopped.
    Report(bad.message, bad.message == msg::kNotValidHere ? start : source.Tell());
    // ReadList had no chance to clear this, and later messages would name the wrong code. Report
    // above still needs it.
    listedCode_.clear();
    SkipCode(start);
  }
}

void From_TMF31::Refuse(const CodeForm& form, uint64_t start) {
  if (form.word == "RD"_w && isStyleSheet_) {
    Report(msg::kRecordInStyleSheet, start);
    flt::Fail(TFERR_FORMAT);
  }
  // A record ends a note or popup that was left open. The source goes back to the RD, so that the
  // level outside reads it again; several open notes end one after another in this way.
  if (form.word == "RD"_w && (level_->kind == Level::kNoteText || level_->kind == Level::kPopupText)) {
    Report(msg::kEndedByRecord, start);
    in_.source->Seek(start);
    level_->hasEnded = true;
    return;
  }
  Report(msg::kNotValidHere, start);
  SkipCode(start);
  // Without this the words of the comment would be read as text.
  if (form.word == "CM"_w) in_.source->SkipThrough({"</CM>"});
}

void From_TMF31::SkipCode(uint64_t start) {
  Source& source = *in_.source;
  source.Seek(start);
  bool isQuoted = false;
  // A quoted bracket, as in <JL:"a>b",c>, does not end the code. The line's end does, even inside
  // quotes, so a missing quote costs no more than the rest of the line.
  for (int c; (c = source.Peek()) != Source::kEnd && c != '\n';) {
    source.Skip();
    if (c == '"') isQuoted = !isQuoted;
    if (c == '>' && !isQuoted) return;
  }
}

// For a code that is about to read a level. From then on it must not throw BadCode: its place is gone.
void From_TMF31::CloseAndNest() {
  // The depth is checked before Close, while throwing is still allowed.
  if (depth_ >= kDeepest) throw BadCode{msg::kNotValidHere};
  Close();
}

void From_TMF31::EndLevel(Level::Kind kind) {
  // Thrown before Close, so that the misplaced end is skipped and the level stays open. Otherwise
  // hasEnded stops the loop in ReadLevel.
  if (level_->kind != kind) throw BadCode{msg::kNotValidHere};
  Close();
  level_->hasEnded = true;
}

Formats From_TMF31::ReadList(uint32_t classes, Formats formats) {
  formats.mode = usualMode_;
  while (const Word word = in_.TakeWord(kSeparator)) {
    // Messages name this code together with the one that holds the list. It stays set when a
    // reader throws, and ReadCode clears it.
    listedCode_ = Letters(word);
    const CodeForm* form = FindCode(word);
    // Exactly one class may remain here. A caller must not ask for two that one code has in
    // common, such as paragraph and table for BR, or that code falls through to the error.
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
  in_.Take(kSeparator);  // one that introduces nothing
  return formats;
}

std::optional<std::string_view> From_TMF31::SkipThrough(std::initializer_list<std::string_view> ends,
                                                        size_t* which) {
  const std::optional<std::string_view> skipped = in_.source->SkipThrough(ends, which);
  if (!skipped) Report(msg::kCommentNotEnded);
  return skipped;
}

// The full name of a file that a code names, also when there is none. No run replaces it.
std::string From_TMF31::FindFile(const std::string& name) const {
  // Relative names start from the file that holds the code, which may itself be an include.
  const std::string folder = platform::GetDir(in_.source->GetPath());
  std::string path = platform::FindForeignPath(folder, name);
  // A file that is not found still gets a full name, for the record of files read and for
  // messages.
  if (path.empty()) path = std::filesystem::path(folder) / platform::NativePath(name);
  flt::FilesOfRun(Tool()).NoteRead(path);
  return path;
}

bool From_TMF31::MayTake(const std::string& path) const {
  // The outermost file counts here, even when the code stands in an include. There must be one, so
  // this works only during a reading.
  return flt::FilesOfRun(Tool()).named.MayTake(files_[0]->GetPath(), path);
}

void From_TMF31::NoteTaken(const std::string& path) const {
  flt::FilesOfRun(Tool()).named.NoteTaken(files_[0]->GetPath(), path);
}

tagFLTPOSINFO From_TMF31::Locate(uint64_t place) {
  tagFLTPOSINFO position = in_.source->Locate(place);
  // Points into a member, so the position can outlive this call.
  position.programLink = TextOrNull(positionLink_);
  // Progress is that of the outermost file. An include or a kept text would make it jump back.
  position.percent = files_[0]->GetPercent();
  return position;
}

int32_t From_TMF31::GetPositionInfo(tagFLTPOSINFO* position) {
  // Outside a reading there is no source to locate anything in.
  if (!in_.source) return TFERR_NOT_HANDLED;
  *position = Locate(in_.source->Tell());
  return 0;
}

void From_TMF31::Report(uint32_t message, uint64_t place) {
  if (message == msg::kBadCharacter) return Report(message, place, {in_.source->Peek()});
  // For a faulty code in the list of a TA, the inserts are that code and TA. Without a list, both
  // are the code itself.
  Report(message, place, {listedCode_.empty() ? code_ : listedCode_, code_});
}

void From_TMF31::Report(uint32_t message, uint64_t place, flt::Inserts inserts) {
  // Kept text is reported on while it is kept, and not again each time it is sent.
  if (kept_ > kKeeping) return;
  const tagFLTPOSINFO position = Locate(place);
  FltLogMessage(message, &position, inserts);
}

void From_TMF31::SendProgress() {
  const tagFLTPOSINFO position = Locate(in_.source->Tell());
  SendStatus(position.percent, &position);
}

void From_TMF31::SendCharacterFormat() {
  // Whoever calls this is about to put something on the line, so it counts as filled even when no
  // format has to be sent.
  running_.isLineEmpty = false;
  if (std::exchange(running_.isCharacterChanged, false)) SendCode(TF_CHARFORMAT, &running_.formats.character);
}

// An empty line is as high as its font. Behind text a change waits for what it is meant for.
void From_TMF31::EndParagraph() {
  if (running_.isLineEmpty) SendCharacterFormat();
  // Set after the call above, which clears it.
  running_.isLineEmpty = true;
  if (!std::exchange(running_.isParagraphChanged, false)) return;
  // Taken before the reset below. A paragraph format holds for one paragraph, while character
  // formats run on.
  const tagTAVPARA format = running_.formats.GetPara();
  running_.formats.para = {};
  running_.formats.borders = {};
  if (format.mask) SendCode(TF_PARAFORMAT, &format);
}

}  // namespace flat
