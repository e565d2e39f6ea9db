// The part of `ImportedDocumentWriter` that writes text, its formats and its tables.
#include <algorithm>

#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_writer/imported_document_writer.h"
#include "filters/kit/character_and_paragraph_formats.h"

namespace framework::infobase {
namespace {

constexpr size_t kMaxComment = 4096;
constexpr uintptr_t kMaxTabs = UINT16_MAX;  // each tab needs a byte in the record

}  // namespace

// Returns an empty result for codes that don't belong to this group, so that the caller can tell
// them from codes that were written (0) or failed.
std::optional<int32_t> ImportedDocumentWriter::WriteTextCode(TFCODE code, const void* data,
                                                             uintptr_t number) {
  TextWriterState& context = Current();
  switch (code) {
    case TF_TEXT: {
      const std::string_view text = flt::Code{code, data, number}.Text();
      // Empty text must not count as content, either for the table or for the paragraph.
      if (!text.empty()) context.table.BeginText();
      context.sink->WriteText(text);
      context.paragraphHasText |= !text.empty();
      break;
    }
    case TF_END_PARA:
      EndParagraph();
      break;
    case TF_END_LINE:
      context.WriteContentToken(TXR_NEW_LINE);
      break;
    case TF_TAB:
      context.WriteContentToken(TXR_TAB, 1);
      break;
    case TF_TABS:
      // A count of 0 writes nothing, and larger counts are limited: 70000 tabs become 65535.
      if (number > 0) context.WriteContentToken(TXR_TAB, std::min(number, kMaxTabs));
      break;
    case TF_HARD_SPACE:
      context.WriteContentToken(TXR_HARD_SPACE);
      break;
    case TF_PAGE_BREAK:
      BreakPage();
      break;
    case TF_SENT_PROXIMITY:
      context.sink->WriteToken(TXR_SENT_PROXIMITY);
      break;
    case TF_PARA_PROXIMITY:
      context.sink->WriteToken(TXR_PARA_PROXIMITY);
      break;
    case TF_COMMENT:
      // Long comments are split into several tokens. For example, 10000 bytes become pieces of
      // 4096, 4096 and 1808 bytes. An empty comment writes no token.
      for (std::string_view text = flt::Code{code, data, number}.Text(); !text.empty();) {
        const std::string_view piece = text.substr(0, kMaxComment);
        context.sink->WriteToken(TXR_COMMENT, ToInteger(piece.data()), piece.size());
        text.remove_prefix(piece.size());
      }
      break;
    case TF_GENERATE:
      context.sink->WriteToken(TXR_GENERATE, number);
      break;
    default:
      return std::nullopt;
  }
  return 0;
}

std::optional<int32_t> ImportedDocumentWriter::WriteFormatCode(TFCODE code, const void* data) {
  TextWriterState& context = Current();
  tagTAVID id;
  switch (code) {
    case TF_CHARFORMAT:
      // A format that sets nothing is dropped only while the output goes to records and these are
      // still empty. In all other cases it is written.
      if (static_cast<const tagTAVCHARA*>(data)->mask != 0 || !IsInRecords() || !records_->IsEmpty())
        context.sink->WriteToken(TXR_CHARFORMAT, ToInteger(data));
      break;
    case TF_CHAR_ATTR_FLAGS:
      context.ChangeAttributes(*static_cast<const tagTAVCHARA*>(data));
      break;
    case TF_PARAFORMAT: {
      // The format is checked and corrected in a copy, because the caller's data is constant.
      tagTAVPARA format = *static_cast<const tagTAVPARA*>(data);
      format.size = sizeof format;
      flt::FltCheckParaAttr(&format, true);
      context.sink->WriteToken(TXR_PARAFORMAT, ToInteger(&format));
      break;
    }
    case TF_PARA_STYLE:
      // FindNamedItem has already logged an unknown name. The error is returned before any token
      // is written, so the paragraph keeps its current style.
      if (const int32_t result = FindNamedItem(Tav_GetParaStyleIDA, msg::kParagraphStyle, data, &id))
        return result;
      context.sink->WriteToken(TXR_PARA_STYLE, ToInteger(&id));
      break;
    case TF_CHAR_STYLE:
      // The previous style ends even if the new one turns out to be unknown. Otherwise, the text
      // that follows would get the style of the text before it.
      context.EndCharStyle();
      if (const int32_t result = FindNamedItem(Tav_GetCharStyleIDA, msg::kCharacterStyle, data, &id))
        return result;
      context.sink->WriteToken(TXR_CHAR_STYLE, ToInteger(&id));
      context.hasCharStyle = true;
      break;
    case TF_END_CHAR_STYLE:
      context.EndCharStyle();
      break;
    case TF_FIELD:
    case TF_END_FIELD:
      // An unknown field causes one error, not two: its name is remembered at the beginning, and
      // the matching end returns without a search. Only the latest unknown name is remembered.
      if (code == TF_END_FIELD && lastUnknownField_ == static_cast<const char*>(data)) {
        lastUnknownField_.clear();  // the error has already been logged for the beginning of this field
        return TAV_NOT_FOUND;
      }
      if (const int32_t result = FindNamedItem(Tav_GetFieldIDA, msg::kField, data, &id)) {
        if (code == TF_FIELD) lastUnknownField_ = static_cast<const char*>(data);
        return result;
      }
      context.sink->WriteToken(TXR_FIELD, code == TF_FIELD, ToInteger(&id));
      break;
    case TF_PEN:
      // As with character styles, the previous highlighter ends before the search, so it doesn't
      // continue if the new one is unknown.
      context.EndHighlighter();
      if (const int32_t result = FindNamedItem(Tav_GetHighlighterIDA, msg::kHighlighter, data, &id))
        return result;
      context.sink->WriteToken(TXR_HIGHLIGHTER, 1, ToInteger(&id));
      context.highlighter = id;
      break;
    case TF_END_PEN:
      context.EndHighlighter();
      break;
    default:
      return std::nullopt;
  }
  return 0;
}

std::optional<int32_t> ImportedDocumentWriter::WriteTableCode(TFCODE code, const void* data,
                                                              uint32_t number) {
  // This relies on the table codes being consecutive, from TF_BEGIN_TABLE to TF_COLBRK. A new
  // table code must be within this range.
  if (code < TF_BEGIN_TABLE || code > TF_COLBRK) return std::nullopt;
  TextWriterState& context = Current();
  TableWriter& table = context.table;
  // A table can't begin in text of the kind kInformation, and all other table codes need an open
  // table.
  if (code == TF_BEGIN_TABLE ? context.kind == TextWriterState::Kind::kInformation : !table.IsOpen())
    return TFERR_REFUSED;
  if (code != TF_CELLFORMAT) context.paragraphHasNote = false;
  switch (code) {
    case TF_BEGIN_TABLE:
      // Text directly before the table gets its own paragraph end. Without such text, ending the
      // paragraph would add an empty one.
      if (context.paragraphHasText) EndParagraph();
      table.BeginTable(static_cast<const tagTAVTABLE*>(data), number);
      return 0;
    case TF_END_TABLE:
      table.EndTable(static_cast<const tagTAVTABLE*>(data));
      EndAutomaticHeading();
      // The text after the table starts a new paragraph. If another table follows directly,
      // TF_BEGIN_TABLE therefore doesn't end a paragraph first.
      context.paragraphHasText = false;
      return 0;
    case TF_BEGIN_ROW:
      table.BeginRow(number);
      return 0;
    case TF_ROWBRK:
      return table.BreakRow();
    case TF_BEGIN_CELL:
      return table.BeginCell(static_cast<const tagTAVCELL*>(data), number);
    case TF_CELLFORMAT:
      table.FormatCell(static_cast<const tagTAVCELL*>(data), number);
      return 0;
    default:
      return table.BreakCell();
  }
}

void ImportedDocumentWriter::EndParagraph() {
  EndAutomaticHeading();
  TextWriterState& context = Current();
  context.sink->WriteToken(TXR_END_PARA);
  // Both flags describe only the current paragraph, so they start again here.
  context.paragraphHasText = context.paragraphHasNote = false;
}

// Writes a page break. A record can have only one, and it can't be in a table or popup. Any other page breaks
// are ignored. To keep the log short, at most two of them are logged for each record or popup.
void ImportedDocumentWriter::BreakPage() {
  TextWriterState& context = Current();
  // Outside records, the number of page breaks isn't limited. In a record, the first one is
  // written, the second is logged and the third is ignored silently. In a popup, none is written,
  // so the first two are logged.
  if (context.popupDepth == 0 && !context.table.IsOpen() && (!IsInRecords() || context.pageBreaks == 0)) {
    context.sink->WriteToken(TXR_PAGE_BREAK);
  } else if (context.pageBreaks <= 1) {
    host_.Log(msg::kPageBreakIgnored);
  }
  ++context.pageBreaks;
}

// The styles, fields and highlighters have ID functions with the same signature, so one function
// can search for all of them. It returns the code of the search unchanged, and `id` is only
// meaningful if that is TAV_OK.
int32_t ImportedDocumentWriter::FindNamedItem(decltype(&Tav_GetFieldIDA) getId, uint32_t kindTextId,
                                              const void* name, tagTAVID* id) {
  const int32_t result = getId(infobase_, static_cast<const char*>(name), id);
  if (result != TAV_OK) host_.Log(msg::kNotDefined, host_.Text(kindTextId), static_cast<const char*>(name));
  return result;
}

}  // namespace framework::infobase
