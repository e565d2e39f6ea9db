/*
 * Write takes one code at a time: while a document property is open the code goes to
 * WriteInformation, otherwise to five handlers in turn, until one gives an answer other than
 * TFERR_NOT_HANDLED. The handlers send text and formatting to the innermost open story, which is
 * the back of stories_, so the body at its front must stay there to the end. A header or note is
 * pushed on top of it and popped by its end code. FinishDocument must come last and only once,
 * because it closes the groups and copies the buffers to the output.
 */
#include "filters/rtf/writing/rtf_document_writer.h"

#include <algorithm>
#include <utility>

#include "filters/kit/word_processor_field_parser.h"

namespace rtf {
namespace {

constexpr std::string_view kFragmentFormat = "Brixa::UnhandledRTFCode";
constexpr uintptr_t kMaxTabs = 0xFFFF;  // maximum number of tabs in one code; infobases have the same limit

struct StyleCodes {
  StyleKind kind;
  TFCODE define, apply, end;
};
// TF_NONE stands where a kind has no code for that step. Level and paragraph styles have no end
// code, and link styles have only a definition, since BeginLink looks them up by the name in the
// link code.
constexpr StyleCodes kStyleCodes[] = {
    {StyleKind::kLevel, TF_DEFINE_LEVEL_STYLE, TF_LEVEL_STYLE, TF_NONE},
    {StyleKind::kParagraph, TF_DEFINE_PARA_STYLE, TF_PARA_STYLE, TF_NONE},
    {StyleKind::kCharacter, TF_DEFINE_CHAR_STYLE, TF_CHAR_STYLE, TF_END_CHAR_STYLE},
    {StyleKind::kField, TF_DEFINE_FIELD, TF_FIELD, TF_END_FIELD},
    {StyleKind::kPen, TF_DEFINE_PEN, TF_PEN, TF_END_PEN},
    {StyleKind::kLink, TF_DEFINE_LINK_STYLE, TF_NONE, TF_NONE},
};

// Writes {\super\chftn}, the automatic note number in superscript, and returns the buffer so that
// BeginNote can go on in it. It serves both for the reference in the text and for the number that
// begins the note itself.
RtfTextBuffer& NoteMark(RtfTextBuffer& out) {
  return out.Open().Word("super").Word("chftn").Close();
}

}  // namespace

RtfDocumentWriter::RtfDocumentWriter(const flt::CFilter& filter, flt::OutputFile& output,
                                     bool spellsOutCellStyles)
    : filter_(filter),
      output_(output),
      document_{TemporaryFiles(output), spellsOutCellStyles, {}, {}},
      information_(document_.scratch),
      headers_(document_.scratch),
      body_(document_.scratch),
      pictures_(ObjectWriter::Kind::kPicture, document_, filter),
      embedded_(ObjectWriter::Kind::kEmbedded, document_, filter) {
  // The info group stays open for the whole document, because properties may arrive between the
  // codes of the text. FinishDocument closes it.
  information_.Open().Word("info");
  stories_.emplace_back(Kind::kBody, document_, body_);
}

int32_t RtfDocumentWriter::Write(const flt::Code& code) {
  if (isInInformation_) return WriteInformation(code);
  // A refusal such as TFERR_REFUSED also ends the search, so a refused code doesn't go on to the
  // filter.
  for (const auto write :
       {&RtfDocumentWriter::WriteContent, &RtfDocumentWriter::WriteFormat, &RtfDocumentWriter::WriteLink,
        &RtfDocumentWriter::WriteNestedText, &RtfDocumentWriter::WriteObject})
    if (const int32_t answer = (this->*write)(code); answer != TFERR_NOT_HANDLED) return answer;
  return filter_.TavFltWriteCode(code);
}

void RtfDocumentWriter::FinishDocument() {
  // The answer is ignored, since TFERR_REFUSED merely means here that no property was open.
  EndDocumentProperty();
  while (stories_.size() > 1) EndStory(stories_.back().kind);
  Current().FinishStory();
  // This brace closes the rtf group that head opens below. The two lie in different buffers and
  // meet only in the output.
  body_.Close();
  // The page sizes and the words for notes share this buffer, but they belong to the document and
  // must therefore follow the end of the info group.
  information_.Close().EndLine();
  const PageSize page = PageSize::OfPaper();
  information_.Word("paperw", page.width).Word("paperh", page.height);
  information_.Word("margl", page.GetSideMargin()).Word("margr", page.GetSideMargin());
  information_.Word("margt", PageSize::kTopMargin).Word("margb", PageSize::kTopMargin);
  // The fet word with 1 announces endnotes only, in line with the ftnalt that BeginNote writes.
  // The section begins last, because the headers that follow in the output are properties of that
  // section.
  information_.Word("widowctrl").Word("enddoc").Word("aenddoc").Word("fet", 1).Word("aftnnar").Word("sectd");

  // The styles must be written first, because they may use additional fonts and colors.
  RtfTextBuffer head(document_.scratch), styles(document_.scratch);
  document_.styles.Write(styles, document_.formats);
  head.Open().Word("rtf", 1).Word("ansi").Word("ansicpg", 1252);
  head.Word("deff", document_.formats.GetDefaultFont(document_.styles.GetNormalStyle().characters));
  document_.formats.WriteFontAndColorTables(head);
  // RTF expects the tables first, then the properties, the headers and the text. CopyToFile ends
  // the last line of a section, so two sections don't share a line.
  for (RtfTextBuffer* section : {&head, &styles, &information_, &headers_, &body_})
    section->CopyToFile(output_);
}

int32_t RtfDocumentWriter::WriteContent(const flt::Code& code) {
  switch (code.code) {
    case TF_TEXT:
      if (isInInformation_) {
        information_.Text(code.Text());
      } else if (!code.Text().empty()) {
        Current().Text(code.Text());
      }
      return 0;
    case TF_END_LINE:
      GetTextBuffer().Word("line");
      return 0;
    case TF_TAB:
    case TF_TABS:
      // TF_TABS has its count in the number: 0 writes nothing, and 70000 is cut to 65535, so that
      // a huge count can't fill the output.
      for (uintptr_t left = code.code == TF_TAB ? 1 : std::min(code.number, kMaxTabs); left > 0; --left)
        GetTextBuffer().Word("tab");
      return 0;
    case TF_HARD_SPACE:
      GetTextBuffer().Symbol('~');
      return 0;
    case TF_RECORD_NEW:
      Current().BeginRecord(document_.styles.Find(StyleKind::kLevel, code.Name()));
      return 0;
    case TF_END_PARA:
      Current().EndParagraph();
      return 0;
    case TF_PAGE_BREAK:
      // In a header, a note or a table the break is dropped, but still answered with 0, so it
      // doesn't go on to the filter.
      if (stories_.size() == 1 && !Current().IsInTable()) Current().Run().Word("page");
      return 0;
    case TF_GENERATE:
      Generate(code.number);
      return 0;
    case TF_JUMPDEST:
    case TF_BOOKMARK:
      // Start and end are written together, so the bookmark marks a position and encloses no text.
      for (const char* word : {"bkmkstart", "bkmkend"})
        Current().GetCodeOutput().OpenOptionalGroup(word).Name(code.Name()).Close();
      return 0;
    case TFX_UNHANDLED_DATA:
      // A fragment in another format is left to the remaining handlers and finally to the filter.
      if (code.Name() != kFragmentFormat) return TFERR_NOT_HANDLED;
      Current().GetCodeOutput().AddFragment(code.SecondName());
      return 0;
    case TF_BEGIN_TABLE:
    case TF_END_TABLE:
    case TF_BEGIN_ROW:
    case TF_ROWBRK:
    case TF_BEGIN_CELL:
    case TF_CELLFORMAT:
    case TF_COLBRK:
      return Current().ProcessTableCode(code);
    default:
      return TFERR_NOT_HANDLED;
  }
}

int32_t RtfDocumentWriter::WriteFormat(const flt::Code& code) {
  if (code.code == TF_CHARFORMAT) {
    Current().SetCharacterFormat(*code.DataAs<tagTAVCHARA>());
    return 0;
  }
  if (code.code == TF_PARAFORMAT) {
    Current().SetParagraphFormat(*code.DataAs<tagTAVPARA>());
    return 0;
  }
  // The first row that has the code in one of its three columns decides. Rows without it go on
  // through the continue, so the return of 0 is reached only after a match.
  for (const auto& [kind, define, apply, end] : kStyleCodes) {
    if (code.code == define) {
      document_.styles.DefineStyle(kind, code.Name(), code.StyleDefinition());
    } else if (code.code == apply) {
      // An unknown name leaves the current style as it is, and the code still counts as handled.
      if (const Style* style = document_.styles.Find(kind, code.Name())) Current().SetStyle(kind, style);
    } else if (code.code == end) {
      Current().SetStyle(kind, nullptr);
    } else {
      continue;
    }
    return 0;
  }
  return TFERR_NOT_HANDLED;
}

int32_t RtfDocumentWriter::WriteLink(const flt::Code& code) {
  if (code.code == TF_JUMP_LINK) {
    const FLTJUMPLINK& link = *code.DataAs<FLTJUMPLINK>();
    // RTF doesn't support links to another infobase.
    if (!flt::ToStringView(link.locator).empty()) return TFERR_NOT_HANDLED;
    // The \l switch makes the argument the name of a bookmark in this document, as written for
    // TF_JUMPDEST and TF_BOOKMARK.
    BeginLink("HYPERLINK \\l " + flt::QuoteFieldArgument(flt::ToStringView(link.destination)), link.style);
  } else if (code.code == TF_WWW_URL_LINK) {
    BeginLink("HYPERLINK " + flt::QuoteFieldArgument(code.Name()), code.NumberAs<const char>());
  } else if (code.code == TF_END_LINK) {
    // One end code serves both kinds of link: the text tied to a note, which TF_START_LINK_TEXT
    // begins, and a hyperlink, which the empty instruction ends.
    Current().EndNoteLink();
    Current().SetLink({}, nullptr);
  } else {
    return TFERR_NOT_HANDLED;
  }
  return 0;
}

void RtfDocumentWriter::BeginLink(std::string instruction, const char* style) {
  Current().SetLink(std::move(instruction),
                    document_.styles.Find(StyleKind::kLink, flt::ToStringView(style)));
}

int32_t RtfDocumentWriter::WriteObject(const flt::Code& code) {
  // Pictures and OLE objects take the same steps, and this choice alone separates them. Codes of
  // neither kind also select pictures_, but leave through the default case without using it.
  const bool isEmbedded =
      code.code == TF_OK_OLE_OBJECT || code.code == TF_DEFINE_OLE_OBJECT || code.code == TF_OLE_OBJECT;
  ObjectWriter& objects = isEmbedded ? embedded_ : pictures_;
  switch (code.code) {
    case TF_OK_BRIXA_OBJECT:
    case TF_OK_OLE_OBJECT:
      objects.ProvideFilePath(code.Name(), code.NumberAs<FLTOBJECTDEF>());
      return 0;
    case TF_DEFINE_BRIXA_OBJECT:
    case TF_DEFINE_OLE_OBJECT:
      objects.DefineObject(code.Name(), *code.NumberAs<const FLTOBJECTDEF>());
      return 0;
    case TF_BRIXA_OBJECT:
    case TF_OLE_OBJECT:
      return objects.PlaceObject(code.Name(), code.NumberAs<const tagTAVXPICTURE>(), Current());
    default:
      return TFERR_NOT_HANDLED;
  }
}

int32_t RtfDocumentWriter::WriteNestedText(const flt::Code& code) {
  switch (code.code) {
    case TF_TITLE:
      // The title comes complete in the code's name, so its group is opened and closed at once,
      // and the codes after it still go to the story.
      information_.Open().Word("title").Text(code.Name()).Close();
      return 0;
    case TF_ABSTRACT:
      return BeginDocumentProperty("comment");
    case TF_AUTHOR:
      return BeginDocumentProperty("author");
    case TF_REMARK:
      return BeginDocumentProperty("doccomm");
    case TF_SUBJECT:
      return BeginDocumentProperty("subject");
    case TF_END_RESOURCE:
      // While a property is open, Write sends this code to WriteInformation. None is open here, so
      // the answer is TFERR_REFUSED.
      return EndDocumentProperty();
    case TF_HEADER:
      return BeginHeader("header");
    case TF_FOOTER:
      return BeginHeader("footer");
    case TF_END_HEADER:
    case TF_END_FOOTER:
      return EndStory(Kind::kHeader);
    case TF_NOTE:
    case TF_POPUP_LINK:
      return BeginNote();
    case TF_END_NOTE:
    case TF_START_LINK_TEXT: {
      // An inner note has no entry in stories_, so it must be tried first; EndStory would close
      // the outer note instead. After EndStory has accepted the code, Current is the story around
      // the note, and the link text begins there.
      if (Current().EndInnerNote()) return 0;
      const int32_t answer = EndStory(Kind::kNote);
      if (answer == 0 && code.code == TF_START_LINK_TEXT) Current().BeginNoteLink();
      return answer;
    }
    default:
      return TFERR_NOT_HANDLED;
  }
}

// Writes a document property such as the author, which can contain only text.
int32_t RtfDocumentWriter::WriteInformation(const flt::Code& code) {
  // Properties hold plain text, so the end of a paragraph and the start of a record become line
  // breaks. Codes of a class in TFEXCLUDE_INFORMATION are refused, and the rest goes straight to
  // the filter.
  switch (code.code) {
    case TF_TEXT:
    case TF_END_LINE:
    case TF_TAB:
    case TF_TABS:
    case TF_HARD_SPACE:
      return WriteContent(code);
    case TF_END_PARA:
    case TF_RECORD_NEW:
      return WriteContent({TF_END_LINE});
    case TF_END_RESOURCE:
      return EndDocumentProperty();
    default:
      return flt::GetCodeInfo(code.code).classes & TFEXCLUDE_INFORMATION ? TFERR_REFUSED
                                                                         : filter_.TavFltWriteCode(code);
  }
}

// The flag redirects further codes to WriteInformation until EndDocumentProperty clears it.
// Properties therefore can't be nested: a second TF_AUTHOR in between doesn't come here.
int32_t RtfDocumentWriter::BeginDocumentProperty(std::string_view propertyWord) {
  information_.Open().Word(propertyWord);
  isInInformation_ = true;
  return 0;
}

int32_t RtfDocumentWriter::EndDocumentProperty() {
  // Without an open property no brace may be written, as it would close the info group too early.
  if (!std::exchange(isInInformation_, false)) return TFERR_REFUSED;
  information_.Close();
  return 0;
}

int32_t RtfDocumentWriter::BeginHeader(std::string_view headerWord) {
  // Headers are accepted only directly in the body, and notes within notes add no entry, so
  // stories_ holds at most the body and one header or note.
  if (stories_.size() > 1) return TFERR_REFUSED;
  // A deque keeps the body's story in place when another is added behind it. EndStory closes the
  // group that is opened here.
  stories_.emplace_back(Kind::kHeader, document_, headers_.EndLine().Open().Word(headerWord));
  return 0;
}

int32_t RtfDocumentWriter::BeginNote() {
  if (stories_.back().kind == Kind::kHeader) return TFERR_REFUSED;
  // The reference belongs to the story that is current now, so it is written before a new one is
  // pushed.
  RtfTextBuffer& out = NoteMark(Current().GetNoteMarkOutput());
  if (stories_.back().kind == Kind::kNote) {
    // A note within a note gets no group of its own; its text continues that of the outer note.
    Current().BeginInnerNote();
  } else {
    // LibreOffice finds the second word only if it directly follows the first one, without a line break.
    stories_.emplace_back(Kind::kNote, document_, out.OpenOptionalGroup("footnote\\ftnalt"));
    NoteMark(Current().Run());
    Current().ExpectLeadingMark();
  }
  return 0;
}

int32_t RtfDocumentWriter::EndStory(Kind kind) {
  // For an end code of the wrong kind, or when only the body is open, nothing changes.
  if (stories_.back().kind != kind) return TFERR_REFUSED;
  Current().FinishStory();
  // The mark must be read before pop_back destroys the story, and is then handed to the story
  // around it. FinishStory comes before the brace, because what it writes belongs inside the
  // group.
  const LeadingMark mark = Current().GetLeadingMark();
  stories_.back().out.Close();
  stories_.pop_back();
  Current().SetLastNoteMark(mark);
  return 0;
}

// Writes page numbers, dates and the like. The program that opens the document determines their values. The
// date and the time are written as fields, because LibreOffice supports them only in this form.
void RtfDocumentWriter::Generate(uintptr_t valueKind) {
  struct Generated {
    std::string_view instruction, word;
  };
  // The position is the kind less one. An entry without an instruction is a bare word, and one
  // without a word leaves the result of its field empty.
  constexpr Generated kGenerated[] = {{"", "chpgn"},   {"DATE", "chdate"},   {"TIME", "chtime"},
                                      {"TITLE", ""},   {"FILENAME \\p", ""}, {"AUTHOR", ""},
                                      {"SAVEDATE", ""}};
  // Kinds start at 1. For 0 the subtraction wraps to the largest number, so this one test rejects
  // 0 as well as 8 and above, before Run can write anything.
  if (valueKind - 1 >= std::size(kGenerated)) return;
  const auto& [instruction, word] = kGenerated[valueKind - 1];
  RtfTextBuffer& out = Current().Run();
  if (instruction.empty()) return out.Word(word), void();
  // Kind 2 gives {\field\fldedit{\fldinst DATE}{\fldrslt\chdate}}.
  out.Open().Word("field").Word("fldedit").Open().Word("fldinst").Text(instruction).Close();
  out.Open().Word("fldrslt");
  if (!word.empty()) out.Word(word);
  out.Close().Close();
}

}  // namespace rtf
