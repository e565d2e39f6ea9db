// The codes of links, and of the texts that stand apart: popups, notes and sub-documents.
#include <utility>

#include "filters/flat/flat.enu.h"
#include "filters/flat/reading/reader.h"
#include "platform/code_page.h"

namespace flat {
namespace {

constexpr size_t kAnyLength = Parameters::kAnyLength;

// The style, and the comma before the link's target.
std::string ReadStyle(Parameters& in) {
  // Only the style can be empty. The comma is expected either way, so the target is found behind
  // it with or without a style.
  std::string style = in.Expect(kColon).NameOrNone();
  in.Expect(kComma);
  return style;
}

// It reads while it is constructed, so the line that declares one also fixes where these
// parameters stand in the code.
struct OtherInfobase {
  explicit OtherInfobase(Parameters& in) : id(in.TakeId()) {
    // A comma before ZM stays unread, because ObjectLink still looks for that word afterwards.
    if (in.TakeCommaUnless({"ZM"_w})) locator = in.Name(Parameters::kLocator);
  }
  std::optional<tagTAVID> id;
  std::string locator;
};

struct Window {
  // A quoted title, or width and height; then field and title in either order.
  void Read(Parameters& in) {
    // The opening quote alone tells the two forms apart. A title taken here keeps the later one
    // from being asked for.
    if (in.IsNext('"')) {
      title = in.NameOrNone(kAnyLength);
    } else {
      width = static_cast<uint32_t>(in.Measure(Parameters::kLargestWindow));
      height = static_cast<uint32_t>(in.Expect(kComma).Measure(Parameters::kLargestWindow));
    }
    ReadField(in);
    // RP is no title: Note takes its replace mode after the window, so the comma before it has to
    // stay.
    if (title.empty() && in.TakeCommaUnless({"RP"_w})) title = in.NameOrNone(kAnyLength);
    // This second look finds a field that stands behind the title; the first one finds a field in
    // front of it.
    ReadField(in);
  }
  void ReadField(Parameters& in) {
    if (in.Take(kComma, "FD"_w)) field = in.Expect(kColon).Name();
  }

  uint32_t width = 0, height = 0;
  std::string title, field;
};

}  // namespace

// The pending character format goes out first, so that it does not fall inside the link. Any
// answer but 0 sets isLinkRefused_, though only TFERR_REFUSED is reported; EndLink reads the flag
// so as not to complain twice.
void From_TMF31::SendLink(TFCODE code, const void* data, flt::Word number) {
  SendCharacterFormat();
  const int32_t answer = SendCode(code, data, number);
  if (answer == TFERR_REFUSED) Report(msg::kNotValidHere);  // headers take links to the web and no others
  isLinkRefused_ = answer != 0;
}

void From_TMF31::JumpLink(Word) {
  // The record below holds bare pointers into these strings, so they must be named locals that
  // live until SendLink returns.
  const std::string style = ReadStyle(in_), destination = in_.Name();
  // Two ids can follow. This one goes out as the number of the code, the one read by OtherInfobase
  // goes into the record.
  const std::optional<tagTAVID> id = in_.TakeId();
  const OtherInfobase other(in_);
  Close();
  const FLTJUMPLINK link{.style = style.c_str(),
                         .destination = destination.c_str(),
                         .infobaseId = PointerTo(other.id),
                         .locator = TextOrNull(other.locator)};
  SendLink(TF_JUMP_LINK, &link, PointerTo(id));
}

void From_TMF31::ObjectLink(Word) {
  const std::string style = ReadStyle(in_), object = in_.Name();
  // ZM may stand before the class or at the very end. The |= below keeps an earlier one and still
  // takes a later one.
  bool fitsWindow = in_.Take(kComma, "ZM"_w);
  const std::string className = in_.TakeCommaUnless({"ID"_w, "ZM"_w}) ? in_.NameOrNone() : "";
  const OtherInfobase other(in_);
  fitsWindow |= in_.Take(kComma, "ZM"_w);
  Close();
  const FLTOBJECTLINK link{.style = style.c_str(),
                           .object = object.c_str(),
                           .className = TextOrNull(className),
                           .fitsWindow = fitsWindow,
                           .infobaseId = PointerTo(other.id),
                           .locator = TextOrNull(other.locator)};
  SendLink(TF_OBJECT_LINK, &link);
}

void From_TMF31::PopupLink(Word) {
  const bool hasParameters = in_.Take(kColon);
  const std::string style = hasParameters ? in_.NameOrNone() : "";
  Window window;
  if (hasParameters && in_.Take(kComma)) window.Read(in_);
  // This throws when the popup lies too deep, so it has to come before the link is sent. Otherwise
  // the receiver would be left with an open link.
  CloseAndNest();
  const FLTPOPUPLINK link{.style = style.c_str(),
                          .title = TextOrNull(window.title),
                          .width = window.width,
                          .height = window.height,
                          .field = TextOrNull(window.field)};
  // Without a colon there is no record at all, which a receiver can tell from an empty one.
  SendLink(TF_POPUP_LINK, hasParameters ? &link : nullptr);
  const bool wasRefused = isLinkRefused_;  // the popup's text may have links too
  // The text is read after a refusal too, since it stands in the file and has to be passed.
  ReadSubDocument(Level::kPopupText, kInPopup, TF_START_LINK_TEXT);
  isLinkRefused_ = wasRefused;
}

void From_TMF31::NamedLink(Word code) {
  const std::string style = ReadStyle(in_);
  const std::string target = code == "PX"_w || code == "DL"_w ? in_.Name() : in_.NameOrNone(kAnyLength);
  // A PX may become a popup whose kept text is read as a level, so it needs the check of depth
  // that the other codes do without.
  code == "PX"_w ? CloseAndNest() : Close();
  if (code == "PX"_w && SendAsPopup(target, style)) return;
  // The result of ValueOf is used unchecked: a code that is given this handler in kVocabulary
  // needs an entry in kNamedLinks as well.
  SendLink(static_cast<TFCODE>(*ValueOf(kNamedLinks, code)), target.c_str(), style.c_str());
}

void From_TMF31::ProgramLink(Word) {
  const std::string style = ReadStyle(in_), command = in_.NameOrNone(kAnyLength);
  Close();
  const FLTPROGRAMLINK link{.style = style.c_str(), .command = command.c_str()};
  SendLink(TF_PROGRAM_LINK, &link);
}

void From_TMF31::QueryLink(Word) {
  const std::string style = ReadStyle(in_), query = in_.NameOrNone(kAnyLength);
  // RH has to be asked for before OtherInfobase, which would take it for a locator.
  const bool showsOnlyHits = in_.Take(kComma, "RH"_w);
  const OtherInfobase other(in_);
  Close();
  const FLTQUERYLINK link{.style = style.c_str(),
                          .query = query.c_str(),
                          .showsOnlyHits = showsOnlyHits,
                          .infobaseId = PointerTo(other.id),
                          .locator = TextOrNull(other.locator)};
  SendLink(TF_QUERY_LINK, &link);
}

void From_TMF31::EndNoteLink(Word) {
  const std::string style = ReadStyle(in_), query = in_.NameOrNone(kAnyLength);
  Window window;
  if (in_.Take(kComma)) window.Read(in_);
  Close();
  const FLTQUERYNOTE link{.title = TextOrNull(window.title),
                          .width = window.width,
                          .height = window.height,
                          .query = query.c_str()};
  SendLink(TF_ENDNOTE_LINK, &link, style.c_str());
}

void From_TMF31::EndLink(Word) {
  Close();
  // Clearing the flag here lets the next link start afresh. The end is sent even for a refused
  // link.
  const bool wasRefused = std::exchange(isLinkRefused_, false);  // which has been said already
  if (SendCode(TF_END_LINK) == TFERR_REFUSED && !wasRefused) Report(msg::kNotValidHere);
}

void From_TMF31::Note(Word code) {
  // In NT:RP the colon introduces the replace mode, not a window, and is left for TakeReplaceMode.
  const bool isNamed = code == "DP"_w,
             hasParameters = isNamed || in_.PeekWord(kColon) != "RP"_w ? in_.Take(kColon) : false;
  Window window;
  if (hasParameters) window.Read(in_);
  // Thrown before the code is closed, while ReadCode can still skip it from its start.
  if (isNamed && window.title.empty()) throw BadCode{msg::kEmptyParameter};
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  CloseAndNest();

  const FLTNOTE note{.title = TextOrNull(window.title),
                     .width = window.width,
                     .height = window.height,
                     .field = TextOrNull(window.field)};
  const int32_t answer =
      SendCode(isNamed ? TF_DEFINE_NAMED_POPUP : TF_NOTE, hasParameters ? &note : nullptr, mode);
  if (isNamed && answer == TFERR_NOT_HANDLED) return KeepPopup(note, mode);
  // The receiver stays with the definition it has. The new text must still be read to its end, so
  // it is sent while the receiver is disabled, and TF_ENABLE takes the place of the usual end.
  if (isNamed && answer == TFERR_KEPT) {
    SendCode(TF_DISABLE);
    return ReadSubDocument(Level::kNoteText, kInNote, TF_ENABLE);
  }
  if (answer > 0 && answer != TFERR_NOT_HANDLED) Report(msg::kNoteNotAllowed);
  ReadSubDocument(Level::kNoteText, kInNote, isNamed ? TF_END_NAMED_POPUP : TF_END_NOTE);
}

// For a receiver without named popups. Behind a link to it, the popup can only become a note.
void From_TMF31::KeepPopup(const FLTNOTE& note, uint32_t mode) {
  // Names differ only by more than case, hence the lower-case key. The title cannot be empty here,
  // as Note has thrown for that.
  NamedPopup& popup = namedPopups_[platform::ToLower(note.title)];
  // Used but without text means that SendAsPopup met a link before this definition and let it go
  // out as it was.
  if (popup.isUsed && !popup.text) {
    SendCode(TF_NOTE, &note);
    return ReadSubDocument(Level::kNoteText, kInNote, TF_END_NOTE);
  }
  // Keeping also moves the source past the text, so it is done even when an earlier definition
  // wins.
  std::shared_ptr<KeptText> text = KeepText(kInNote);
  if (!popup.text || mode == FLTDEF_REPLACE) popup.text = std::move(text);
}

// False when the link goes out as it is: the popup is not kept, or has no place here. Popups may lead to each
// other, so inside another each is sent only once.
bool From_TMF31::SendAsPopup(const std::string& name, const std::string& style) {
  const bool isInHeader = level_->open & kGenerated;
  // While text is being kept, the popup is not marked as used. That happens when the kept text is
  // sent and this link is read again.
  if (isInHeader || kept_ == kKeeping) return false;
  NamedPopup& popup = namedPopups_[platform::ToLower(name)];
  // The mark is set even if there is no text yet, because KeepPopup relies on it.
  const bool isFirst = !std::exchange(popup.isUsed, true);
  if (!popup.text) return false;
  // Suppose A leads to B and B back to A. A link to A sends A, then B inside it, and the way back
  // to A stops here. The flag keeps the end of that link quiet.
  if (kept_ == kInNamedPopup && !isFirst) return isLinkRefused_ = true;
  const FLTPOPUPLINK link{.style = style.c_str(), .title = name.c_str()};
  SendLink(TF_POPUP_LINK, &link);
  if (isLinkRefused_) return true;
  SendKept(*popup.text, kInNote, TF_START_LINK_TEXT);
  isLinkRefused_ = false;  // the popup's text may have links too
  return true;
}

void From_TMF31::EndNote(Word) {
  EndLevel(Level::kNoteText);
}

void From_TMF31::EndPopup(Word) {
  // LT also ends a note, though with a message. In any other level EndLevel throws.
  if (level_->kind != Level::kNoteText) return EndLevel(Level::kPopupText);
  EndLevel(Level::kNoteText);
  Report(msg::kNoteEndedAsPopup);
}

void From_TMF31::Capture(Word) {
  CloseAndNest();
  FreeCapture();
  // The receiver may do the capturing itself. Only when it does not handle the code is the text
  // kept here instead.
  if (SendCode(TF_RESERVED_D1, &capture_) != TFERR_NOT_HANDLED)
    return ReadSubDocument(Level::kNoteText, kInSubDocument, TF_RESERVED_D2);
  captured_ = KeepText(kInSubDocument);
  SendCode(TF_RESERVED_D2);
}

void From_TMF31::Replay(Word) {
  Close();
  // Nothing is replayed into text that is being kept: its DW is read again when that text is sent.
  if (kept_ == kKeeping || (!capture_ && !captured_)) return;
  if (capture_) SendCode(TF_RESERVED_D3, nullptr, capture_);
  if (captured_) SendKept(*captured_, kInSubDocument, TF_NONE);
  running_.isCharacterChanged = true;  // the kept text may end in another format
}

void From_TMF31::FreeCapture() {
  // Zero stands for no capture. The exchange forgets the handle as it is passed on, so it is given
  // back once.
  if (capture_) SendCode(TF_RESERVED_D4, nullptr, std::exchange(capture_, 0));
  captured_.reset();
}

}  // namespace flat
