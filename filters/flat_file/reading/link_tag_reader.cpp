// The handlers for links and for text outside the main text: popups, notes and captured text.
#include <utility>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/import_filter.h"
#include "platform/code_page.h"

namespace flat {
namespace {

constexpr size_t kAnyLength = TagParameterReader::kAnyLength;

// Reads the name of a link's style and the comma that follows.
std::string ReadStyle(TagParameterReader& in) {
  std::string style = in.Expect(kColon).ReadOptionalName();
  in.Expect(kComma);
  return style;
}

struct LinkedInfobase {
  explicit LinkedInfobase(TagParameterReader& in) : id(in.AcceptId()) {
    if (in.AcceptCommaUnless({"ZM"_w})) locator = in.ReadName(TagParameterReader::kMaxLocator);
  }
  std::optional<tagTAVID> id;
  std::string locator;
};

struct Window {
  // Reads the properties of a popup's window. They begin with a title in quotation marks, or with the width
  // and height. A field and a title can follow in any order.
  void Read(TagParameterReader& in) {
    if (in.IsNext('"')) {
      title = in.ReadOptionalName(kAnyLength);
    } else {
      width = static_cast<uint32_t>(in.ReadMeasure(TagParameterReader::kMaxWindowSize));
      height = static_cast<uint32_t>(in.Expect(kComma).ReadMeasure(TagParameterReader::kMaxWindowSize));
    }
    ReadField(in);
    if (title.empty() && in.AcceptCommaUnless({"RP"_w})) title = in.ReadOptionalName(kAnyLength);
    ReadField(in);
  }
  void ReadField(TagParameterReader& in) {
    if (in.Accept(kComma, "FD"_w)) field = in.Expect(kColon).ReadName();
  }

  uint32_t width = 0, height = 0;
  std::string title, field;
};

}  // namespace

void From_TMF31::SendLink(TFCODE code, const void* data, flt::CodeArgument number) {
  SendCharacterFormat();
  const int32_t result = SendCode(code, data, number);
  if (result == TFERR_REFUSED)
    ReportProblem(msg::kNotValidHere);  // page headers can only contain links to web pages
  isLinkRejected_ = result != 0;
}

void From_TMF31::HandleJumpLink(CodeWord) {
  const std::string style = ReadStyle(in_), destination = in_.ReadName();
  const std::optional<tagTAVID> id = in_.AcceptId();
  const LinkedInfobase other(in_);
  Close();
  const FLTJUMPLINK link{.style = style.c_str(),
                         .destination = destination.c_str(),
                         .infobaseId = PointerOrNull(other.id),
                         .locator = TextOrNull(other.locator)};
  SendLink(TF_JUMP_LINK, &link, PointerOrNull(id));
}

void From_TMF31::HandleObjectLink(CodeWord) {
  const std::string style = ReadStyle(in_), object = in_.ReadName();
  bool fitsWindow = in_.Accept(kComma, "ZM"_w);
  const std::string className = in_.AcceptCommaUnless({"ID"_w, "ZM"_w}) ? in_.ReadOptionalName() : "";
  const LinkedInfobase other(in_);
  fitsWindow |= in_.Accept(kComma, "ZM"_w);
  Close();
  const FLTOBJECTLINK link{.style = style.c_str(),
                           .object = object.c_str(),
                           .className = TextOrNull(className),
                           .fitsWindow = fitsWindow,
                           .infobaseId = PointerOrNull(other.id),
                           .locator = TextOrNull(other.locator)};
  SendLink(TF_OBJECT_LINK, &link);
}

void From_TMF31::HandlePopupLink(CodeWord) {
  const bool hasParameters = in_.Accept(kColon);
  const std::string style = hasParameters ? in_.ReadOptionalName() : "";
  Window window;
  if (hasParameters && in_.Accept(kComma)) window.Read(in_);
  CloseAndEnterScope();
  const FLTPOPUPLINK link{.style = style.c_str(),
                          .title = TextOrNull(window.title),
                          .width = window.width,
                          .height = window.height,
                          .field = TextOrNull(window.field)};
  SendLink(TF_POPUP_LINK, hasParameters ? &link : nullptr);
  const bool wasRejected = isLinkRejected_;  // must be restored, because links in the popup's text change it
  ReadSubDocument(Scope::kPopupText, kInPopup, TF_START_LINK_TEXT);
  isLinkRejected_ = wasRejected;
}

void From_TMF31::HandleNamedLink(CodeWord code) {
  const std::string style = ReadStyle(in_);
  const std::string target =
      code == "PX"_w || code == "DL"_w ? in_.ReadName() : in_.ReadOptionalName(kAnyLength);
  if (code == "PX"_w)
    CloseAndEnterScope();
  else
    Close();
  if (code == "PX"_w && SendAsPopup(target, style)) return;
  SendLink(static_cast<TFCODE>(*FindValue(kNamedLinks, code)), target.c_str(), style.c_str());
}

void From_TMF31::HandleProgramLink(CodeWord) {
  const std::string style = ReadStyle(in_), command = in_.ReadOptionalName(kAnyLength);
  Close();
  const FLTPROGRAMLINK link{.style = style.c_str(), .command = command.c_str()};
  SendLink(TF_PROGRAM_LINK, &link);
}

void From_TMF31::HandleQueryLink(CodeWord) {
  const std::string style = ReadStyle(in_), query = in_.ReadOptionalName(kAnyLength);
  const bool showsOnlyHits = in_.Accept(kComma, "RH"_w);
  const LinkedInfobase other(in_);
  Close();
  const FLTQUERYLINK link{.style = style.c_str(),
                          .query = query.c_str(),
                          .showsOnlyHits = showsOnlyHits,
                          .infobaseId = PointerOrNull(other.id),
                          .locator = TextOrNull(other.locator)};
  SendLink(TF_QUERY_LINK, &link);
}

void From_TMF31::HandleEndNoteLink(CodeWord) {
  const std::string style = ReadStyle(in_), query = in_.ReadOptionalName(kAnyLength);
  Window window;
  if (in_.Accept(kComma)) window.Read(in_);
  Close();
  const FLTQUERYNOTE link{.title = TextOrNull(window.title),
                          .width = window.width,
                          .height = window.height,
                          .query = query.c_str()};
  SendLink(TF_ENDNOTE_LINK, &link, style.c_str());
}

void From_TMF31::HandleLinkEnd(CodeWord) {
  Close();
  // If the link was rejected, this has already been reported.
  const bool wasRejected = std::exchange(isLinkRejected_, false);
  if (SendCode(TF_END_LINK) == TFERR_REFUSED && !wasRejected) ReportProblem(msg::kNotValidHere);
}

void From_TMF31::Note(CodeWord code) {
  const bool isNamed = code == "DP"_w,
             hasParameters = isNamed || in_.PeekWord(kColon) != "RP"_w ? in_.Accept(kColon) : false;
  Window window;
  if (hasParameters) window.Read(in_);
  if (isNamed && window.title.empty()) throw BadCode{msg::kEmptyParameter};
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  CloseAndEnterScope();

  const FLTNOTE note{.title = TextOrNull(window.title),
                     .width = window.width,
                     .height = window.height,
                     .field = TextOrNull(window.field)};
  const int32_t result =
      SendCode(isNamed ? TF_DEFINE_NAMED_POPUP : TF_NOTE, hasParameters ? &note : nullptr, mode);
  if (isNamed && result == TFERR_NOT_HANDLED) return SavePopup(note, mode);
  if (isNamed && result == TFERR_KEPT) {
    SendCode(TF_DISABLE);
    return ReadSubDocument(Scope::kNoteText, kInNote, TF_ENABLE);
  }
  if (result > 0 && result != TFERR_NOT_HANDLED) ReportProblem(msg::kNoteNotAllowed);
  ReadSubDocument(Scope::kNoteText, kInNote, isNamed ? TF_END_NAMED_POPUP : TF_END_NOTE);
}

// Saves the text of a named popup, because the next filter doesn't support named popups. If there was already
// a link to this popup, the link could not contain the text. In this case, the text is sent as a note
// instead.
void From_TMF31::SavePopup(const FLTNOTE& note, uint32_t mode) {
  NamedPopup& popup = namedPopups_[platform::ToLower(note.title)];
  if (popup.isUsed && !popup.text) {
    SendCode(TF_NOTE, &note);
    return ReadSubDocument(Scope::kNoteText, kInNote, TF_END_NOTE);
  }
  std::shared_ptr<SavedText> text = CaptureText(kInNote);
  if (!popup.text || mode == FLTDEF_REPLACE) popup.text = std::move(text);
}

// Sends a link to a named popup as an ordinary popup that contains the saved text. Returns false if the link
// must be sent unchanged, because the text hasn't been saved or can't be inserted here. Popups can link to
// each other in an endless loop. Therefore, each named popup is sent only once within other popups.
bool From_TMF31::SendAsPopup(const std::string& name, const std::string& style) {
  const bool isInHeader = scope_->openClasses & kGenerated;
  if (isInHeader || savedTextState_ == kKeeping) return false;
  NamedPopup& popup = namedPopups_[platform::ToLower(name)];
  const bool isFirst = !std::exchange(popup.isUsed, true);
  if (!popup.text) return false;
  if (savedTextState_ == kInNamedPopup && !isFirst) return isLinkRejected_ = true;
  const FLTPOPUPLINK link{.style = style.c_str(), .title = name.c_str()};
  SendLink(TF_POPUP_LINK, &link);
  if (isLinkRejected_) return true;
  SendSavedText(*popup.text, kInNote, TF_START_LINK_TEXT);
  isLinkRejected_ = false;  // restores the state, because links in the popup's text have changed it
  return true;
}

void From_TMF31::HandleNoteEnd(CodeWord) {
  EndScope(Scope::kNoteText);
}

void From_TMF31::HandlePopupEnd(CodeWord) {
  if (scope_->kind != Scope::kNoteText) return EndScope(Scope::kPopupText);
  EndScope(Scope::kNoteText);
  ReportProblem(msg::kNoteEndedAsPopup);
}

void From_TMF31::HandleCapture(CodeWord) {
  CloseAndEnterScope();
  FreeCapture();
  if (SendCode(TF_RESERVED_D1, &capture_) != TFERR_NOT_HANDLED)
    return ReadSubDocument(Scope::kNoteText, kInSubDocument, TF_RESERVED_D2);
  capturedText_ = CaptureText(kInSubDocument);
  SendCode(TF_RESERVED_D2);
}

void From_TMF31::HandleReplay(CodeWord) {
  Close();
  if (savedTextState_ == kKeeping || (!capture_ && !capturedText_)) return;
  if (capture_) SendCode(TF_RESERVED_D3, nullptr, capture_);
  if (capturedText_) SendSavedText(*capturedText_, kInSubDocument, TF_NONE);
  // Send the current format again, because the inserted text may end with a different one.
  textState_.isCharacterChanged = true;
}

void From_TMF31::FreeCapture() {
  if (capture_) SendCode(TF_RESERVED_D4, nullptr, std::exchange(capture_, 0));
  capturedText_.reset();
}

}  // namespace flat
