// The handlers for records, text, formats, objects and tables.
#include <algorithm>
#include <utility>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/import_filter.h"
#include "platform/code_page.h"

namespace flat {
namespace {

// Reads a record number such as ",12". Doesn't read anything if a name follows that only begins with a
// number, such as ",12 Monkeys".
std::optional<tagTAVID> AcceptRecordNumber(TagParameterReader& in) {
  // After the number, IsNext also skips blanks, so the Peek that follows sees the "M" in ",12
  // Monkeys" and the whole parameter is given back, including its comma.
  const uint64_t before = in.source->GetOffset();
  if (in.AcceptBeforeNumber(kComma)) {
    const uint32_t number = in.Count();
    if (in.IsNext('>') || !IsInName(in.source->Peek())) return tagTAVID{number};
  }
  in.source->Seek(before);
  return std::nullopt;
}

}  // namespace

// Reads all parameters before Close, then ends what the previous record left open and sends the
// new record. The last paragraph must end before TF_RECORD_NEW, or it would run into the new
// record.
void From_TMF31::HandleRecord(CodeWord) {
  std::optional<tagTAVID> id = in_.AcceptId(kSeparator);
  if (!id) id = AcceptRecordNumber(in_);
  // Check for CH first. Otherwise the separator would be accepted and CH would be read as the name
  // of the level.
  const std::string level = in_.PeekWord(kComma) != "CH"_w && in_.Accept(kSeparator) ? in_.ReadName() : "";
  const bool hasOwnHeading = in_.Accept(kComma, "CH"_w);
  Close();
  if (hasOwnHeading && level.empty()) ReportProblem(msg::kHeadingNeedsLevel);
  heading_.BeginRecord(!level.empty(), hasOwnHeading);

  ReportProgress();
  if (heading_.IsAnnounced()) SendCode(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE);
  EndSpan(TF_END_CHAR_STYLE, textState_.charStyle);
  EndSpan(TF_END_PEN, textState_.pen);
  textState_.fields.clear();
  repeatedBytes_ = 0;
  EndParagraph();
  Send(TF_RECORD_NEW, TextOrNull(level), sendsIds_ ? PointerOrNull(id) : nullptr);
  // Drops the character format of the previous record and notes a change if there was one. `|=`
  // keeps a change that was noted earlier.
  textState_.isCharacterChanged |= std::exchange(textState_.formats.character.mask, 0) != 0;
  scope_->openClasses = kInRecord;
}

void From_TMF31::HandleHeading(CodeWord code) {
  Close();
  const bool begins = code == "BH"_w;
  // For an announced heading, the end code is ignored: nothing is sent and EndHeading isn't
  // called.
  if (!begins && heading_.IsAnnounced()) return;
  if (!begins && heading_.BeginsAtRecordStart()) ReportProblem(msg::kHeadingEndsUnannounced);
  // Both functions return a message ID, or 0 on success. After a problem, no heading code is sent.
  if (const uint32_t message = begins ? heading_.BeginHeading() : heading_.EndHeading())
    return ReportProblem(message);
  SendCode(TF_CUSTOM_HEADING, nullptr, begins ? FLTHEADING_BEGIN : FLTHEADING_END);
}

void From_TMF31::Break(CodeWord code) {
  Close();
  // The result of FindValue isn't checked, so this handler may be called only for codes in
  // kBreaks. The same holds for the other handlers that dereference a lookup.
  const auto sent = static_cast<TFCODE>(*FindValue(kBreaks, code));
  SendCharacterFormat();
  if (sent == TF_END_PARA) EndParagraph();
  // If the hard space isn't accepted, write an ordinary one so that the words on either side don't
  // run together.
  if (SendCode(sent) != 0 && sent == TF_HARD_SPACE) WriteString(" ");
}

void From_TMF31::HandleCharacter(CodeWord) {
  const uint8_t character = in_.Expect(kColon).ReadByte();
  if (character < ' ') throw BadCode{msg::kOutOfRange};
  Close();
  SendCharacterFormat();
  WriteChar(static_cast<char>(character));
}

void From_TMF31::HandleCharacterFormat(CodeWord code) {
  const flt::CFltChar before = textState_.formats.character;
  ReadCharacterCode(code, in_, textState_.formats);
  // Exported files set the format of an empty line, which determines its height, and then reset it before the
  // record ends. So send the format before it is reset.
  const bool isReset = before.mask & ~textState_.formats.character.mask;
  if (isReset && textState_.isLineEmpty && textState_.isCharacterChanged) {
    const ScopedValue lineFormat(textState_.formats.character, before);
    SendCharacterFormat();
  }
  // Set this after the check above, which must see only changes from earlier codes.
  textState_.isCharacterChanged = true;
  Close();
}

void From_TMF31::HandleParagraphFormat(CodeWord code) {
  textState_.isParagraphChanged = true;
  ReadParagraphCode(code, in_, textState_.formats);
  Close();
}

void From_TMF31::EndSpan(TFCODE end, std::string& name) {
  // `name` is already empty when SendCode runs. The temporary that holds the old name lives until
  // the call returns, so the pointer stays valid.
  if (!name.empty()) SendCode(end, std::exchange(name, {}).c_str());
}

void From_TMF31::Apply(CodeWord code) {
  const std::string name = in_.Expect(kColon).ReadName();
  Close();
  if (code == "CS"_w || code == "PN"_w) {
    // Character styles and pens don't nest: a new one first ends the open one of its kind. Fields
    // can overlap, so their names are kept in a list.
    std::string& open = code == "CS"_w ? textState_.charStyle : textState_.pen;
    EndSpan(code == "CS"_w ? TF_END_CHAR_STYLE : TF_END_PEN, open);
    open = name;
  }
  if (code == "FD"_w) textState_.fields.push_back(name);
  SendCode(static_cast<TFCODE>(*FindValue(kApplied, code)), name.c_str());
}

void From_TMF31::HandleStyleEnd(CodeWord code) {
  std::string field = code == "FD"_w ? in_.Expect(kColon).ReadName() : "";
  Close();
  if (code == "CS"_w) return EndSpan(TF_END_CHAR_STYLE, textState_.charStyle);
  if (code == "PN"_w) return EndSpan(TF_END_PEN, textState_.pen);
  // If a field was opened twice, this finds the earlier entry, and one end code removes just that
  // entry. An end without an open field is reported, but TF_END_FIELD is still sent for it.
  const auto open = std::ranges::find_if(
      textState_.fields, [&](const std::string& name) { return platform::EqualNoCase(name, field); });
  if (open == textState_.fields.end()) {
    ReportProblem(msg::kFieldHasEnded, in_.source->GetOffset(), {field});
  } else {
    textState_.fields.erase(open);
  }
  EndSpan(TF_END_FIELD, field);
}

void From_TMF31::HandleMark(CodeWord code) {
  const std::string name = in_.Expect(kColon).ReadName();
  const std::optional<tagTAVID> id = in_.AcceptId();
  Close();
  // In the head, a mark defines a group, whatever its code is.
  SendCode(scope_->openClasses & kHead ? TF_DEFINE_GROUP : static_cast<TFCODE>(*FindValue(kMarks, code)),
           name.c_str(), PointerOrNull(id));
}

void From_TMF31::HandleIndexField(CodeWord) {
  const std::optional<uint8_t> requested = in_.ReadSign();
  Close();
  // The sign is the index into indexFields_: 1 for plus, 0 for minus. No sign means that the open
  // field only ends. Nothing happens if the requested state is already the current one.
  if (requested == openIndexField_) return;
  if (const auto open = std::exchange(openIndexField_, std::nullopt))
    SendCode(TF_END_FIELD, indexFields_[*open].name.c_str());
  if (!requested || indexFields_[*requested].name.empty()) return;

  auto& field = indexFields_[*requested];
  if (!field.isDefined) {
    const flt::CFltChar format;
    const tagFLTFIELDDEF definition{.mode = FLTDEF_KEEP,
                                    .charFormat = &format,
                                    .type = kTextField,
                                    .indexOptions = *requested ? kIndexValue | kIndexOutside : 0};
    const int32_t result = SendCode(TF_DEFINE_FIELD, field.name.c_str(), &definition);
    // TFERR_KEPT counts as success, as the definition asks to keep an existing field. After
    // another error, `isDefined` stays false, so the next code for this field tries again.
    if (result != 0 && result != TFERR_KEPT) return;
    field.isDefined = true;
  }
  SendCode(TF_FIELD, field.name.c_str());
  openIndexField_ = requested;
}

void From_TMF31::HandleGeneratedText(CodeWord code) {
  Close();
  SendCharacterFormat();
  // The qualified name is needed: `kGenerated` alone is the bit mask that Table uses, not this
  // lookup table.
  SendCode(TF_GENERATE, nullptr, *FindValue(flat::kGenerated, code));
}

void From_TMF31::HandlePlacedObject(CodeWord) {
  in_.Expect(kColon);
  // Two capitals are a kind only if a colon comes right after them; otherwise they are the name.
  // PeekWord must run first, because it skips the blanks that would shift Peek(2).
  const CodeWord kind = in_.PeekWord() && in_.source->Peek(2) == ':' ? in_.ReadKeyword() : kNoWord;
  if (kind) in_.Expect(kColon);
  const bool hasClass = kind != "FO"_w && kind != "OL"_w && kind != "IP"_w;
  const std::string name = in_.ReadName(), className = hasClass ? in_.Expect(kComma).ReadName() : "";

  Formats formats;
  auto placement = flt::NewRecord<tagTAVXPICTURE>();
  const auto readBorders = [&] {
    for (CodeWord word; (word = in_.PeekWord(kSeparator)) == "BR"_w || word == "SD"_w;)
      ReadParagraphCode(in_.ReadWord(kSeparator), in_, formats);
  };
  // Borders can stand before, between and after the two sizes. A single size is the width, and a
  // missing size keeps the value from NewRecord.
  for (int32_t* size : {&placement.width, &placement.height}) {
    readBorders();
    if (in_.Accept(kComma)) *size = in_.ReadMeasure(TagParameterReader::kMaxWindowSize);
  }
  readBorders();
  Close();
  SetBorders(placement, formats.borders);

  SendCharacterFormat();
  const FLTOBJECTNAME classAndName{.className = className.c_str(), .name = name.c_str()};
  // An object with a class that can't be sent as TF_31_OBJECT is sent by its name alone, as
  // TF_BRIXA_OBJECT. For IP, the parameters are read but no object is sent.
  if (kind == "CL"_w || (hasClass && acceptsVersion31Objects_)) {
    SendCode(kind == "CL"_w ? TF_CLASS_OBJECT : TF_31_OBJECT, &classAndName, &placement);
  } else if (kind != "IP"_w) {
    SendCode(kind == "OL"_w ? TF_OLE_OBJECT : TF_BRIXA_OBJECT, name.c_str(), &placement);
  }
}

void From_TMF31::Table(CodeWord) {
  Formats columns;
  // A word after the colon belongs to the format list, so the colon is left for ReadFormatList.
  if (!in_.PeekWord(kColon) && in_.Accept(kColon) && (in_.IsNumberNext() || in_.IsNext('$'))) {
    const uint32_t count = in_.ReadByte();
    for (uint32_t i = 0; i < count; ++i) {
      const int32_t width = in_.Expect(kComma).ReadColumnWidth();
      // Widths beyond the limit are read but dropped, so that the reader still arrives at the
      // parameters after them.
      if (i < TAVTABLE_MAX_COLUMNS) columns.table.columnWidths[i] = width;
    }
    columns.table.columnCount = std::min<uint32_t>(count, TAVTABLE_MAX_COLUMNS);
    columns.table.mask = TAVTABLE_COLUMNS;
  }
  const tagTAVTABLE format = ReadFormatList(kTableFormat, columns).GetTable();
  CloseAndEnterScope();
  SendCharacterFormat();
  EndParagraph();
  SendCode(TF_BEGIN_TABLE, &format);
  // Handles the contents of the table and returns when its scope ends. The last paragraph must
  // then end before TF_END_TABLE.
  ReadScope({Scope::kTableText, kTableBody, scope_->openClasses & kGenerated});
  EndParagraph();
  SendCode(TF_END_TABLE);
}

void From_TMF31::HandleRow(CodeWord) {
  const bool isHeader = in_.Accept(kSeparator, "HE"_w);
  Close();
  EndParagraph();
  // The unary plus turns the enumerator into an integer, so both branches have the same type.
  SendCode(TF_BEGIN_ROW, nullptr, isHeader ? +FLTCELL_HEADER_ROW : 0);
  scope_->openClasses = kTableBody;
}

void From_TMF31::Cell(CodeWord) {
  const Formats formats = ReadFormatList(kCellFormat);
  Close();
  EndParagraph();
  const tagTAVCELL format = formats.GetCell();
  SendCode(TF_BEGIN_CELL, &format, formats.cellAttributes.Pack());
  // The alignment of a cell also becomes the alignment of its paragraphs.
  if (formats.para.mask & TAVPARA_ALIGNMENT) {
    textState_.formats.para.setAlign(formats.para.alignment);
    textState_.isParagraphChanged = true;
  }
  scope_->openClasses = kInCell | scope_->inherited;
}

// Ends just the paragraph. No code is sent for the end of the cell itself, and `openClasses` stays
// as Cell set it.
void From_TMF31::HandleCellEnd(CodeWord) {
  Close();
  EndParagraph();
}

void From_TMF31::EndTable(CodeWord) {
  // TF_END_TABLE isn't sent here, but by Table once its ReadScope call returns.
  EndScope(Scope::kTableText);
}

}  // namespace flat
