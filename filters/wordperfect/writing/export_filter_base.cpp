/*
 * Receives a document as a stream of codes and offers each one that isn't skipped to a chain of
 * handlers until one of them answers. Content goes to the innermost open text: the side text if
 * there is one, otherwise the body. When a side text ends, the encoder turns it into a code that
 * is placed in the body, but a footnote may first wait for the text of its link. Bytes that the
 * body has finished are moved to the output buffer after each successful step, and the encoder
 * writes the whole document at the end. All this state lives in `document_`, which exists from
 * BeginFile to EndFile.
 */
#include "filters/wordperfect/writing/export_filter_base.h"

#include <utility>

#include "filters/wordperfect/wordperfect.enu.h"
#include "platform/code_page.h"

namespace wp {
namespace {

constexpr uintptr_t kMaxTabs = 0xFFFF;  // maximum number of tabs in one code; infobases have the same limit

struct StyleCodes {
  Style::Kind kind;
  TFCODE define, apply, end;
};
constexpr StyleCodes kStyleCodes[] = {
    {Style::kLevel, TF_DEFINE_LEVEL_STYLE, TF_LEVEL_STYLE, TF_NONE},
    {Style::kParagraph, TF_DEFINE_PARA_STYLE, TF_PARA_STYLE, TF_NONE},
    {Style::kCharacter, TF_DEFINE_CHAR_STYLE, TF_CHAR_STYLE, TF_END_CHAR_STYLE},
    {Style::kLink, TF_DEFINE_LINK_STYLE, TF_NONE, TF_NONE},
    {Style::kField, TF_DEFINE_FIELD, TF_FIELD, TF_END_FIELD},
    {Style::kPen, TF_DEFINE_PEN, TF_PEN, TF_END_PEN},
};

bool IsOfPage(SideText kind) {
  return kind == SideText::kHeader || kind == SideText::kFooter;
}

// These codes may come between a footnote and the text of its link. They leave the note pending,
// so that the text after them can still be compared with the mark in the note.
bool SetsFormat(TFCODE code) {
  return code == TF_CHARFORMAT || code == TF_PARAFORMAT || code == TF_CHAR_STYLE ||
         code == TF_END_CHAR_STYLE || code == TF_DEFINE_CHAR_STYLE;
}

}  // namespace

// `encoder` is declared before `body`, so it already owns the object when the body is built from
// it. `own` is empty by then.
Writer::Document::Document(std::unique_ptr<DocumentEncoderBase> own, flt::OutputFile& output)
    : encoder(std::move(own)), text(output), body(*encoder, normal) {}

int32_t Writer::BeginFile(const std::string&) {
  document_.emplace(MakeEncoder(), out_);
  return 0;
}

// After a failure, the document is incomplete. So all further codes return the same error.
int32_t Writer::Write(const flt::Code& code) {
  int32_t& failure = document_->failure;
  if (failure) return failure;
  int32_t answer = 0;
  // The lambda returns 0 whatever the answer is, so only an exception makes the failure permanent.
  // An answer such as TFERR_REFUSED concerns just this code, and the next one is processed
  // normally.
  if (const int32_t thrown = flt::CatchExceptions(Tool(), [&] { return answer = DispatchCode(code), 0; }))
    return failure = thrown;
  FlushFinishedText();
  return answer;
}

int32_t Writer::EndFile() {
  if (!document_->failure) {
    // A side text or note that is still open must be attached before the body is finished, because
    // its code goes into the body. The last flush has to come before WriteDocument, which takes
    // the text from the buffer.
    if (document_->sideText) EndSideText();
    if (document_->pendingNote) WritePendingNote({});
    document_->body.FinishStory();
    FlushFinishedText();
    document_->encoder->WriteDocument(document_->text);
    if (const uint32_t count = document_->encoder->GetReplacedCount())
      FltLogMessage(msg::kReplacedCharacters, {count});
  }
  const int32_t result = document_->failure;
  document_.reset();
  return result;
}

void Writer::FlushFinishedText() {
  ByteWriter& complete = document_->body.GetFinishedText();
  if (complete.Size() == 0) return;
  document_->text.Write(complete);
  complete.Clear();
}

// A handler returns std::nullopt for a code that it doesn't know, while 0 or an error ends the
// search. The encoder is asked before the handlers for marks, side texts, styles and pictures, so
// a version can take over their codes. What nobody answers goes to TavFltWriteCode.
int32_t Writer::DispatchCode(const flt::Code& code) {
  if (IsSkipped(code.code)) return 0;
  // The note is written before the code itself is handled. A code other than text passes an empty
  // link text, so no mark is looked for in the note.
  if (document_->pendingNote && !SetsFormat(code.code))
    WritePendingNote(code.code == TF_TEXT ? code.Text() : std::string_view());
  std::optional<int32_t> answer = WriteContent(code);
  if (!answer) answer = document_->encoder->ProcessSpecialCode(code);
  if (!answer) answer = WriteMark(code);
  if (!answer) answer = WriteSideText(code.code);
  if (!answer) answer = WriteStyleCode(code);
  if (!answer) answer = WritePictureCode(code);
  return answer ? *answer : TavFltWriteCode(code);
}

// Reports whether the code is ignored, because it belongs to the document information or to a rejected header
// or footer. Some senders omit the code that ends a rejected header. In this case, the end of the note that
// contains the header also ends the header.
bool Writer::IsSkipped(TFCODE code) {
  if (document_->isInInformation) {
    // The closing code is skipped too, and only the code after it is processed again.
    document_->isInInformation = code != TF_END_RESOURCE;
    return true;
  }
  std::optional<size_t>& notes = document_->notesInRejectedHeader;
  if (!notes) return false;
  const bool endsNote = code == TF_START_LINK_TEXT || code == TF_END_NOTE;
  const bool endsOuterNote = endsNote && *notes == 0;
  if (endsOuterNote || code == TF_END_HEADER || code == TF_END_FOOTER) {
    notes.reset();
  } else {
    *notes = *notes + (code == TF_POPUP_LINK || code == TF_NOTE) - endsNote;
  }
  return !endsOuterNote;
}

std::optional<int32_t> Writer::WriteContent(const flt::Code& code) {
  DocumentEncoderBase& encoder = *document_->encoder;
  TextWriter& story = Current();
  switch (code.code) {
    case TF_TEXT:
      if (!code.Text().empty()) story.Text(code.Text());
      return 0;
    case TF_CHARFORMAT:
      story.SetCharacterFormat(*code.DataAs<tagTAVCHARA>());
      return 0;
    case TF_PARAFORMAT:
      story.SetParagraphFormat(*code.DataAs<tagTAVPARA>());
      return 0;
    case TF_HARD_SPACE:
      story.Run().U8(encoder.traits.hardSpace);
      return 0;
    case TF_TAB:
    case TF_TABS:
      for (uintptr_t left = code.code == TF_TAB ? 1 : std::min(code.number, kMaxTabs); left > 0; --left)
        story.AddTab();
      return 0;
    case TF_RECORD_NEW:
      // BeginBody is called once, before the first record of the body. The test for a side text
      // comes first, so a record in a header or note doesn't use up the flag.
      if (!document_->sideText && !std::exchange(document_->hasRecord, true))
        encoder.BeginBody(story.GetFinishedText());
      story.BeginRecord(FindStyle(Style::kLevel, code.Name()));
      return 0;
    case TF_END_PARA:
      story.EndParagraph();
      return 0;
    case TF_END_LINE:
    case TF_PAGE_BREAK:
      // A page break inside a side text becomes a line break.
      story.EndLine(code.code == TF_PAGE_BREAK && !document_->sideText ? Break::kPage : Break::kLine);
      return 0;
    default:
      // This relies on the table codes having consecutive values from TF_BEGIN_TABLE to TF_COLBRK.
      if (code.code >= TF_BEGIN_TABLE && code.code <= TF_COLBRK) return story.ProcessTableCode(code);
      return std::nullopt;
  }
}

std::optional<int32_t> Writer::WriteMark(const flt::Code& code) {
  switch (code.code) {
    case TF_JUMPDEST:
    case TF_BOOKMARK:
      document_->encoder->Destination(Current().GetCodeOutput(), code.Name());
      return 0;
    case TF_JUMP_LINK:
      Current().BeginLink(flt::ToStringView(code.DataAs<FLTJUMPLINK>()->destination),
                          FindStyle(Style::kLink, flt::GetLinkStyleName(code)));
      return 0;
    case TF_END_LINK:
      Current().EndLink();
      return 0;
    case TF_GENERATE:
      document_->encoder->Generate(Current().Run(), code.number);
      return 0;
    default:
      return std::nullopt;
  }
}

std::optional<int32_t> Writer::WriteSideText(TFCODE code) {
  std::optional<TextWriter>& side = document_->sideText;
  switch (code) {
    case TF_POPUP_LINK:
    case TF_NOTE:
      // A popup that starts inside a link ends that link first.
      if (code == TF_POPUP_LINK) Current().EndLink();
      // Side texts don't nest: a note inside another side text stays part of it, and the open text
      // keeps its kind.
      if (side)
        side->BeginInnerNote();
      else
        BeginSideText(code == TF_NOTE ? SideText::kComment : SideText::kFootnote);
      return 0;
    case TF_HEADER:
    case TF_FOOTER:
      if (side) {
        // Zero starts the skipping in IsSkipped, since the header was refused but its content
        // still follows.
        document_->notesInRejectedHeader = 0;
        return TFERR_REFUSED;
      }
      BeginSideText(code == TF_HEADER ? SideText::kHeader : SideText::kFooter);
      return 0;
    case TF_START_LINK_TEXT:
    case TF_END_NOTE:
      // Inner notes are closed first. Only when none is open does the code concern the side text
      // itself, and then a header or footer can't be ended by it.
      if (side && side->EndInnerNote()) return 0;
      if (!side || IsOfPage(document_->sideKind)) return TFERR_REFUSED;
      // The text of the link is still to come, so the footnote waits in `pendingNote`. A comment,
      // or a footnote that ends without link text, is attached at once.
      if (code == TF_START_LINK_TEXT && document_->sideKind == SideText::kFootnote) {
        side->FinishStory();
        document_->pendingNote.emplace(std::move(*side));
        // Moving from the value leaves the optional set, so it must be reset for Current() to
        // return the body again.
        side.reset();
      } else {
        EndSideText();
      }
      return 0;
    case TF_END_HEADER:
    case TF_END_FOOTER:
      if (!side || !IsOfPage(document_->sideKind)) return TFERR_REFUSED;
      EndSideText();
      return 0;
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_REMARK:
    case TF_SUBJECT:
      document_->isInInformation = true;
      return 0;
    case TF_END_RESOURCE:
    case TF_ENDALL_INFO_RES:
      return 0;
    default:
      return std::nullopt;
  }
}

// Begins a header, footer, note or comment. In these texts, every new record, even the first one, only ends
// the current paragraph.
void Writer::BeginSideText(SideText kind) {
  document_->sideText.emplace(*document_->encoder, document_->normal).BeginRecord(nullptr);
  document_->sideKind = kind;
  if (kind == SideText::kFootnote) document_->sideText->ExpectLeadingMark();
}

void Writer::EndSideText() {
  TextWriter& side = *document_->sideText;
  side.FinishStory();
  AttachSideText(document_->sideKind, side, side.GetFinishedText());
  // `side` refers to the value in this optional, and AttachSideText may still insert it in the
  // body, so the reset comes last.
  document_->sideText.reset();
}

// WordPerfect displays the number of a footnote also in its text. So if the note already begins with the mark
// from the text of its link, this mark is replaced.
void Writer::WritePendingNote(std::string_view linkText) {
  TextWriter& body = document_->body;
  const TextWriter note = std::move(*document_->pendingNote);
  document_->pendingNote.reset();
  const ByteWriter text = note.GetNoteText(body.IsNoteMark(linkText) ? linkText : std::string_view());
  // If the note was too long, its text is now in the body itself and no note link is begun.
  if (AttachSideText(SideText::kFootnote, note, text)) body.BeginNoteLink();
}

bool Writer::AttachSideText(SideText kind, const TextWriter& side, std::string_view text) {
  // The target is the body and not Current(), because EndSideText calls this while the side text
  // is still open.
  TextWriter& body = document_->body;
  // The code is collected separately, so the body gets either the complete code or the text of the
  // note.
  ByteWriter code;
  const bool hasRoom = document_->encoder->Attach(code, kind, text);
  if (hasRoom) {
    (kind == SideText::kFootnote ? body.GetNoteMarkOutput() : body.GetCodeOutput()).Append(code);
  } else {
    FltLogMessage(msg::kNoteTooLong);
    body.Insert(side);
  }
  return hasRoom;
}

std::optional<int32_t> Writer::WriteStyleCode(const flt::Code& code) {
  for (const auto& [kind, define, apply, end] : kStyleCodes) {
    if (code.code == define) {
      DefineStyle(kind, code);
      return 0;
    }
    if (code.code != apply && code.code != end) continue;
    const Style* const style = FindStyle(kind, code.Name());
    if (!style) return TFERR_REFUSED;
    if (code.code == apply)
      Current().ApplyStyle(*style);
    else
      Current().EndStyle(*style);
    return 0;
  }
  return std::nullopt;
}

// If a name is defined again, the first definition is kept.
void Writer::DefineStyle(Style::Kind kind, const flt::Code& code) {
  // A level style without data defines the normal level. Any other style without a name is ignored
  // below.
  Style style{kind, std::string(kind == Style::kLevel && !code.data ? kNormalLevel : code.Name())};
  if (style.name.empty() || FindStyle(kind, style.name)) return;
  // A field definition supplies only a character format, so its paragraph format stays null.
  const tagFLTCHARPARADEF definition =
      kind == Style::kField ? tagFLTCHARPARADEF{.charFormat = code.FieldDefinition().charFormat}
                            : code.StyleDefinition();
  if (definition.charFormat) style.characters = *definition.charFormat;
  if (definition.paraFormat && style.IsParagraphStyle()) style.paragraph = *definition.paraFormat;
  // The encoder assigns `number`, so this must happen before the style is copied into the map.
  document_->encoder->DefineStyle(style);
  const Style& kept = document_->styles[{kind, platform::ToLower(style.name)}] = style;
  // The pointer stays valid when more styles are added, because std::map doesn't move its
  // elements.
  if (kind == Style::kLevel && platform::EqualNoCase(kept.name, kNormalLevel)) document_->normal = &kept;
}

// Names are compared without case, so "Title" and "TITLE" are the same style, but the same name
// can exist once for each kind. The result points into the map and is null for an empty or unknown
// name.
const Style* Writer::FindStyle(Style::Kind kind, std::string_view name) const {
  if (name.empty()) return nullptr;
  const auto found = document_->styles.find({kind, platform::ToLower(name)});
  return found == document_->styles.end() ? nullptr : &found->second;
}

std::optional<int32_t> Writer::WritePictureCode(const flt::Code& code) {
  DocumentEncoderBase& encoder = *document_->encoder;
  if (code.code != TF_BRIXA_OBJECT && code.code != TF_DEFINE_BRIXA_OBJECT) return std::nullopt;
  const std::string name(code.Name());
  if (code.code == TF_BRIXA_OBJECT) {
    // Erasing the name means that a rejected picture is reported at its first use, and one that is
    // never used isn't reported.
    if (document_->rejectedPictures.erase(name)) FltLogMessage(msg::kGraphicLeftOut, {name});
    const tagTAVXPICTURE* const format = code.NumberAs<const tagTAVXPICTURE>();
    tagTAVXPICTURE frame = format ? *format : tagTAVXPICTURE{};
    // The frame is first completed from the natural size and then fitted to the space at the
    // current place. A picture without a known size keeps the frame as given.
    if (const auto natural = document_->pictureSizes.find(name); natural != document_->pictureSizes.end()) {
      const common::PictureSize full = common::GetPictureSize({frame.width, frame.height}, natural->second);
      const common::PictureSize shown = common::FitPicture(full, Current().GetPictureSpace());
      frame.width = shown.width;
      frame.height = shown.height;
    }
    ByteWriter box;
    encoder.PlacePicture(box, name, frame);
    // Run() is called only if the encoder wrote something, so an undefined picture leaves the text
    // untouched.
    if (box.Size() > 0) Current().Run().Append(box);
    return 0;
  }
  const FLTOBJECTDEF& block = *code.NumberAs<const FLTOBJECTDEF>();
  // A file that can't be read yields empty bytes and is rejected like a file in another format.
  std::optional<Picture> picture =
      Picture::Read(flt::ReadFileStart(std::string(flt::ToStringView(block.file))).value_or(""));
  // A size in the definition overrides the one from the file, and 0 leaves the file's value.
  if (picture && block.width) picture->width = static_cast<int32_t>(block.width);
  if (picture && block.height) picture->height = static_cast<int32_t>(block.height);
  if (picture && encoder.DefinePicture(name, *picture)) {
    if (picture->width && picture->height)
      document_->pictureSizes.try_emplace(name, common::PictureSize{picture->width, picture->height});
    return 0;
  }
  document_->rejectedPictures.insert(name);
  return TFERR_NOT_MADE;
}

}  // namespace wp
