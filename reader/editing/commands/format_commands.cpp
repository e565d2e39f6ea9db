#include "reader/editing/commands/format_commands.h"

#include "controls/document_editing_api.h"

namespace reader {
namespace {

struct Attribute {
  uint32_t bit;
  uint8_t tagTAVCHARA::*member;
};
constexpr Attribute kBold{TAVCHAR_BOLD, &tagTAVCHARA::bold}, kItalic{TAVCHAR_ITALIC, &tagTAVCHARA::italic},
    kUnderline{TAVCHAR_UNDERLINE, &tagTAVCHARA::underline},
    kStrikeout{TAVCHAR_STRIKEOUT, &tagTAVCHARA::strikeout};

enum Alignment : uint32_t { kLeft, kCentered, kRight, kJustified };
enum Mark : int32_t { kOff, kOn, kMixed };

Mark GetMark(ZWND document, const Attribute& attribute) {
  tagTAVCHARA format{.size = sizeof format};
  Document_GetCharFormat(document, &format);
  return !(format.mask & attribute.bit) ? kMixed : format.*attribute.member ? kOn : kOff;
}

// Turns an attribute such as bold on or off. If only part of the selected text has the attribute, it is
// turned off.
bool Toggle(const Attribute& attribute) {
  return RunOnActiveDocument(kNeedsEditing, [&](ZWND document) {
    tagTAVCHARA format{.size = sizeof format, .mask = attribute.bit};
    format.*attribute.member = GetMark(document, attribute) == kOff;
    return Document_SetCharFormat(document, &format);
  });
}

bool UpdateToggle(tagCMDUI* ui, const Attribute& attribute) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  ui->SetCheck(ui, document ? GetMark(document, attribute) : kOff);
  return document != nullptr;
}

bool Align(Alignment alignment) {
  const tagTAVPARA format{.size = sizeof format, .mask = TAVPARA_ALIGNMENT, .alignment = alignment};
  return RunOnActiveDocument(kNeedsEditing, Document_SetParaFormat, &format);
}

bool UpdateAlignment(tagCMDUI* ui, Alignment alignment) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  tagTAVPARA format{.size = sizeof format};
  if (document) Document_GetParaFormat(document, &format);
  ui->SetCheck(ui, document && format.alignment == alignment);
  return document != nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoBold) {
  return Toggle(kBold);
}
UPDATE_PROC(Doc_DoBoldUI) {
  return UpdateToggle(ui, kBold);
}

EXECUTE_PROC(Doc_DoItalic) {
  return Toggle(kItalic);
}
UPDATE_PROC(Doc_DoItalicUI) {
  return UpdateToggle(ui, kItalic);
}

EXECUTE_PROC(Doc_DoUnderline) {
  return Toggle(kUnderline);
}
UPDATE_PROC(Doc_DoUnderlineUI) {
  return UpdateToggle(ui, kUnderline);
}

EXECUTE_PROC(Doc_DoStrikeout) {
  return Toggle(kStrikeout);
}
UPDATE_PROC(Doc_DoStrikeoutUI) {
  return UpdateToggle(ui, kStrikeout);
}

EXECUTE_PROC(Doc_DoAlignLeft) {
  return Align(kLeft);
}
UPDATE_PROC(Doc_DoAlignLeftUI) {
  return UpdateAlignment(ui, kLeft);
}

EXECUTE_PROC(Doc_DoCenter) {
  return Align(kCentered);
}
UPDATE_PROC(Doc_DoCenterUI) {
  return UpdateAlignment(ui, kCentered);
}

EXECUTE_PROC(Doc_DoAlignRight) {
  return Align(kRight);
}
UPDATE_PROC(Doc_DoAlignRightUI) {
  return UpdateAlignment(ui, kRight);
}

EXECUTE_PROC(Doc_DoFullJustify) {
  return Align(kJustified);
}
UPDATE_PROC(Doc_DoFullJustifyUI) {
  return UpdateAlignment(ui, kJustified);
}

EXECUTE_PROC(Doc_DoLineBreak) {
  return RunOnActiveDocument(kNeedsEditing, Document_InsertBreak, DOCUMENT_BREAK_LINE);
}
EXECUTE_PROC(Doc_DoParagraphBreak) {
  return RunOnActiveDocument(kNeedsEditing, Document_InsertBreak, DOCUMENT_BREAK_PARAGRAPH);
}
EXECUTE_PROC(Doc_DoRecordBreak) {
  return RunOnActiveDocument(kNeedsEditingRecords, Document_InsertBreak, DOCUMENT_BREAK_RECORD);
}
EXECUTE_PROC(Doc_DoPageBreak) {
  return RunOnActiveDocument(kNeedsEditingRecords, Document_InsertBreak, DOCUMENT_BREAK_PAGE);
}

EXECUTE_PROC(Doc_DoSetHeading) {
  return RunOnActiveDocument(kNeedsEditingRecords, [](ZWND document) {
    const int32_t result = Document_SetHeading(document);
    // Store the record now, because a new heading doesn't appear in the table of contents until its record is
    // stored.
    return result != ZRCTRL_OK ? result : Document_Flush(document);
  });
}

UPDATE_PROC(Doc_DoSetHeadingUI) {
  const ZWND document = FindActiveDocument(kNeedsEditingRecords);
  tagTAVID level{};
  return document && Document_IsSelection(document) && Document_GetLevel(document, &level) == 1 &&
         !IsNone(level);
}

}  // namespace reader
