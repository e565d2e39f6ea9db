// The codes of records, their text and formats, objects and tables.
#include <algorithm>
#include <utility>

#include "filters/flat/flat.enu.h"
#include "filters/flat/reading/reader.h"
#include "platform/code_page.h"

namespace flat {
namespace {

// ",12" but not ",12 Monkeys".
std::optional<tagTAVID> TakeRecordNumber(Parameters& in) {
  // Remembered because the comma and digits may turn out to begin a level's name, which Record
  // must then read from the comma on.
  const uint64_t before = in.source->Tell();
  if (in.TakeBeforeNumber(kComma)) {
    const uint32_t number = in.Count();
    if (in.IsNext('>') || !IsSymbol(in.source->Peek())) return tagTAVID{number};
  }
  in.source->Seek(before);
  return std::nullopt;
}

}  // namespace

void From_TMF31::Record(Word) {
  std::optional<tagTAVID> id = in_.TakeId(kSeparator);
  if (!id) id = TakeRecordNumber(in_);
  // CH is looked for first, or it would be taken for a level of that name. An empty string means
  // that no level was given.
  const std::string level = in_.PeekWord(kComma) != "CH"_w && in_.Take(kSeparator) ? in_.Name() : "";
  const bool hasOwnHeading = in_.Take(kComma, "CH"_w);
  Close();
  if (hasOwnHeading && level.empty()) Report(msg::kHeadingNeedsLevel);
  heading_.BeginRecord(!level.empty(), hasOwnHeading);

  SendProgress();
  if (heading_.IsAnnounced()) SendCode(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE);
  // From here to EndParagraph the former record is finished. All of it must be sent before
  // TF_RECORD_NEW, or it would land in the new record.
  EndSpan(TF_END_CHAR_STYLE, running_.charStyle);
  EndSpan(TF_END_PEN, running_.pen);
  // Open fields are forgotten without an end being sent for them.
  running_.fields.clear();
  // The limit that SendKept sets on repeated text counts afresh for each record.
  repeated_ = 0;
  EndParagraph();
  Send(TF_RECORD_NEW, TextOrNull(level), sendsIds_ ? PointerTo(id) : nullptr);
  // If the former record had set any character format, the emptied one is marked as changed and
  // goes out before the next text. The |= keeps a change that was already waiting.
  running_.isCharacterChanged |= std::exchange(running_.formats.character.mask, 0) != 0;
  level_->open = kInRecord;
}

void From_TMF31::Heading(Word code) {
  Close();
  const bool begins = code == "BH"_w;
  // An announced heading makes EH a code without effect.
  if (!begins && heading_.IsAnnounced()) return;
  if (!begins && heading_.IsFromStart()) Report(msg::kHeadingEndsUnannounced);
  // Begin and End return 0 or the message that says what is wrong. With a message, nothing is
  // sent.
  if (const uint32_t message = begins ? heading_.Begin() : heading_.End()) return Report(message);
  SendCode(TF_CUSTOM_HEADING, nullptr, begins ? FLTHEADING_BEGIN : FLTHEADING_END);
}

void From_TMF31::Break(Word code) {
  Close();
  const auto sent = static_cast<TFCODE>(*ValueOf(kBreaks, code));
  SendCharacterFormat();
  // The paragraph's format has to reach the receiver before the code that ends the paragraph.
  if (sent == TF_END_PARA) EndParagraph();
  // A receiver that does not take the hard space gets a plain one, so that words stay apart. Other
  // breaks have no substitute.
  if (SendCode(sent) != 0 && sent == TF_HARD_SPACE) WriteString(" ");
}

void From_TMF31::Character(Word) {
  const uint8_t character = in_.Expect(kColon).Byte();
  // CH:65 writes a character, CH:9 is refused. The check comes before Close, so that the whole
  // code can still be skipped.
  if (character < ' ') throw BadCode{msg::kOutOfRange};
  Close();
  SendCharacterFormat();
  WriteChar(static_cast<char>(character));
}

void From_TMF31::CharacterFormat(Word code) {
  // The format is only collected here. SendCharacterFormat sends it when something follows that
  // needs it, so a row of such codes costs one TF_CHARFORMAT.
  running_.isCharacterChanged = true;
  ReadCharacterCode(code, in_, running_.formats);
  Close();
}

void From_TMF31::ParagraphFormat(Word code) {
  // This waits for EndParagraph, so a code anywhere in a paragraph applies to the whole of it.
  running_.isParagraphChanged = true;
  ReadParagraphCode(code, in_, running_.formats);
  Close();
}

void From_TMF31::EndSpan(TFCODE end, std::string& name) {
  // The name is emptied as it is sent, so ending a span twice sends one code.
  if (!name.empty()) SendCode(end, std::exchange(name, {}).c_str());
}

void From_TMF31::Apply(Word code) {
  const std::string name = in_.Expect(kColon).Name();
  Close();
  if (code == "CS"_w || code == "PN"_w) {
    std::string& open = code == "CS"_w ? running_.charStyle : running_.pen;
    // There is one open character style and one open pen at most: a new one first ends its
    // predecessor. Fields are listed instead, as several may be open together.
    EndSpan(code == "CS"_w ? TF_END_CHAR_STYLE : TF_END_PEN, open);
    open = name;
  }
  if (code == "FD"_w) running_.fields.push_back(name);
  SendCode(static_cast<TFCODE>(*ValueOf(kApplied, code)), name.c_str());
}

void From_TMF31::EndApplied(Word code) {
  // Only a field is ended by name; the other two have a single open span to end.
  std::string field = code == "FD"_w ? in_.Expect(kColon).Name() : "";
  Close();
  if (code == "CS"_w) return EndSpan(TF_END_CHAR_STYLE, running_.charStyle);
  if (code == "PN"_w) return EndSpan(TF_END_PEN, running_.pen);
  const auto open = std::ranges::find_if(
      running_.fields, [&](const std::string& name) { return platform::EqualNoCase(name, field); });
  if (open == running_.fields.end()) {
    Report(msg::kFieldHasEnded, in_.source->Tell(), {field});
  } else {
    running_.fields.erase(open);
  }
  // The end is sent even for a field that was not found open, after the message about it.
  EndSpan(TF_END_FIELD, field);
}

void From_TMF31::Mark(Word code) {
  const std::string name = in_.Expect(kColon).Name();
  const std::optional<tagTAVID> id = in_.TakeId();
  Close();
  // Where kHead is open, the code defines a group and does not mark a place.
  SendCode(level_->open & kHead ? TF_DEFINE_GROUP : static_cast<TFCODE>(*ValueOf(kMarks, code)), name.c_str(),
           PointerTo(id));
}

void From_TMF31::IndexField(Word) {
  const std::optional<uint8_t> wanted = in_.Sign();
  Close();
  // At most one index field is open, and asking for the open one again changes nothing. The end
  // code comes through here as well.
  if (wanted == openIndexField_) return;
  if (const auto open = std::exchange(openIndexField_, std::nullopt))
    SendCode(TF_END_FIELD, indexFields_[*open].name.c_str());
  // An option with an empty name switches that index field off.
  if (!wanted || indexFields_[*wanted].name.empty()) return;

  auto& field = indexFields_[*wanted];
  if (!field.isDefined) {
    const flt::CFltChar format;
    const tagFLTFIELDDEF definition{.mode = FLTDEF_KEEP,
                                    .charFormat = &format,
                                    .type = kTextField,
                                    .indexOptions = *wanted ? kIndexValue | kIndexOutside : 0};
    const int32_t answer = SendCode(TF_DEFINE_FIELD, field.name.c_str(), &definition);
    // TFERR_KEPT means that the receiver has such a field already, which will do. After any other
    // failure isDefined stays false, so the next IX tries again.
    if (answer != 0 && answer != TFERR_KEPT) return;
    field.isDefined = true;
  }
  SendCode(TF_FIELD, field.name.c_str());
  openIndexField_ = wanted;
}

void From_TMF31::Generated(Word code) {
  Close();
  SendCharacterFormat();
  // The qualified name is the table of values. Plain kGenerated, as used elsewhere in these
  // methods, is a class of codes.
  SendCode(TF_GENERATE, nullptr, *ValueOf(flat::kGenerated, code));
}

void From_TMF31::PlaceObject(Word) {
  in_.Expect(kColon);
  // Two letters are a kind only with a colon right behind them, as in OB:OL:Chart. Otherwise they
  // begin the object's name.
  const Word kind = in_.PeekWord() && in_.source->Peek(2) == ':' ? in_.Keyword() : kNoWord;
  if (kind) in_.Expect(kColon);
  const bool hasClass = kind != "FO"_w && kind != "OL"_w && kind != "IP"_w;
  const std::string name = in_.Name(), className = hasClass ? in_.Expect(kComma).Name() : "";

  Formats formats;
  auto placement = flt::NewRecord<tagTAVXPICTURE>();
  const auto readBorders = [&] {
    // Borders may stand before the width, between width and height, or after the height, so this
    // runs three times.
    for (Word word; (word = in_.PeekWord(kSeparator)) == "BR"_w || word == "SD"_w;)
      ReadParagraphCode(in_.TakeWord(kSeparator), in_, formats);
  };
  for (int32_t* size : {&placement.width, &placement.height}) {
    readBorders();
    if (in_.Take(kComma)) *size = in_.Measure(Parameters::kLargestWindow);
  }
  readBorders();
  Close();
  SetBorders(placement, formats.borders);

  SendCharacterFormat();
  const FLTOBJECTNAME classAndName{.className = className.c_str(), .name = name.c_str()};
  // An object without a kind goes out with its class only if the receiver said in Parse that it
  // takes the older code. Otherwise just its name is sent below. For IP nothing is sent.
  if (kind == "CL"_w || (hasClass && takesOlderObjects_)) {
    SendCode(kind == "CL"_w ? TF_CLASS_OBJECT : TF_31_OBJECT, &classAndName, &placement);
  } else if (kind != "IP"_w) {
    SendCode(kind == "OL"_w ? TF_OLE_OBJECT : TF_BRIXA_OBJECT, name.c_str(), &placement);
  }
}

void From_TMF31::Table(Word) {
  Formats columns;
  // A word behind the colon belongs to the list of formats, so ReadList must still find the colon.
  if (!in_.PeekWord(kColon) && in_.Take(kColon) && (in_.IsNumberNext() || in_.IsNext('$'))) {
    const uint32_t count = in_.Byte();
    for (uint32_t i = 0; i < count; ++i) {
      const int32_t width = in_.Expect(kComma).ColumnWidth();
      // Widths beyond the maximum are read and dropped. Left unread, they would be taken for the
      // start of the list.
      if (i < TAVTABLE_MAX_COLUMNS) columns.table.columnWidths[i] = width;
    }
    columns.table.columnCount = std::min<uint32_t>(count, TAVTABLE_MAX_COLUMNS);
    columns.table.mask = TAVTABLE_COLUMNS;
  }
  const tagTAVTABLE format = ReadList(kTableFormat, columns).GetTable();
  CloseAndNest();
  SendCharacterFormat();
  EndParagraph();
  SendCode(TF_BEGIN_TABLE, &format);
  // The third member passes kGenerated on to the cells, so that a table in a header still takes
  // the header's codes.
  ReadLevel({Level::kTableText, kTableBody, level_->open & kGenerated});
  EndParagraph();
  SendCode(TF_END_TABLE);
}

void From_TMF31::Row(Word) {
  const bool isHeader = in_.Take(kSeparator, "HE"_w);
  Close();
  EndParagraph();
  SendCode(TF_BEGIN_ROW, nullptr, isHeader ? +FLTCELL_HEADER_ROW : 0);
  level_->open = kTableBody;
}

void From_TMF31::Cell(Word) {
  const Formats formats = ReadList(kCellFormat);
  Close();
  EndParagraph();
  const tagTAVCELL format = formats.GetCell();
  SendCode(TF_BEGIN_CELL, &format, formats.cellWord.Pack());
  // An alignment of the cell is set for its first paragraph. This must follow EndParagraph, which
  // would otherwise give it to the cell before.
  if (formats.para.mask & TAVPARA_ALIGNMENT) {
    running_.formats.para.setAlign(formats.para.alignment);
    running_.isParagraphChanged = true;
  }
  level_->open = kInCell | level_->inherited;
}

void From_TMF31::EndCell(Word) {
  Close();
  EndParagraph();
}

// The end throws when another level lies inside the table, such as a note that is still open in a
// cell.
void From_TMF31::EndTable(Word) {
  EndLevel(Level::kTableText);
}

}  // namespace flat
