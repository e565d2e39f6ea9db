#include "filters/framework/infobase_reader/formatted_text_exporter.h"

#include <algorithm>
#include <utility>

#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {
namespace {

// Reports whether a token has no corresponding filter code. Such tokens are sent unchanged, but only to
// writers whose options request this.
bool IsRawToken(uint32_t token) {
  constexpr uint32_t kUnnamedToken = 44;
  constexpr uint32_t kRaw[] = {TXR_MARK_A, TXR_VALUE_A, TXR_SPAN_A, TXR_SPAN_B,     TXR_SHORT_A,  TXR_VALUE_B,
                               TXR_FLAG_B, TXR_VALUE_C, TXR_MARK_C, TXR_DATA_BLOCK, kUnnamedToken};
  return std::ranges::find(kRaw, token) != std::end(kRaw);
}

bool IsText(uint32_t token) {
  return token == TXR_TEXT || token == TXR_TAB || token == TXR_NEW_LINE || token == TXR_HARD_SPACE ||
         token == TXR_PICTURE || token == TXR_GENERATE;
}

bool EndsParagraph(uint32_t code) {
  return code == TXR_END_PARA || code == TF_COLBRK || code == TF_ROWBRK || code == TF_END_TABLE;
}

int32_t ReadFieldFormat(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return Tav_ReadFieldA(infobase, id, format, nullptr);
}

}  // namespace

void FormattedTextExporter::SendContent() {
  for (const RecordContent::Node& node : content_.Nodes()) {
    if (hidden_)
      SendVisibleNode(node);
    else
      SendNode(node);
  }
  if (pendingNote_ && !hasHiddenText_) SendNode(*pendingNote_);
  SendCharStyle(nullptr);
  EndLink();
  static constexpr auto kNoFormat = flt::NewRecord<tagTAVCHARA>();
  if (hasCharFormat_) source_.SendCode(TF_CHARFORMAT, &kNoFormat);
}

void FormattedTextExporter::SendObjectText(InfobaseExportState& source, EmbeddedObjectExporter& objects,
                                           const tagTAVID& id, size_t depth) {
  std::string text;
  RecordContent content(RecordContent::Kind::kObject);
  if (ReadObject(source.infobase, id, &text) != TAV_OK ||
      !ParseRecordText(text, RecordContent::CollectToken, &content))
    source.host.LogFailure(0, msg::kObjectNotFound);
  content.FinishRecord();
  FormattedTextExporter(source, objects, content, depth).SendContent();
}

// Sends a node unless it is hidden text. A note is held back until visible text follows in the same
// paragraph, and is left out if all text in the paragraph is hidden. A link is held back until it contains
// visible text, and is left out if it contains none. If a paragraph contains nothing but a note, the note is
// sent.
void FormattedTextExporter::SendVisibleNode(const RecordContent::Node& node) {
  hidden_->ProcessToken(node.code, content_.FirstArgument(node), content_.SecondArgument(node));
  const bool isText = IsText(node.code);
  if (node.code == TXR_PARA_STYLE) {  // every paragraph begins with this node
    if (hasHiddenText_) pendingNote_ = nullptr;
    hasVisibleText_ = hasHiddenText_ = false;
  }
  if (node.code == TXR_NOTE && !hasVisibleText_) {
    pendingNote_ = &node;
  } else if (node.code == TXR_LINK) {
    EndLink();
    pendingLink_ = content_.FirstArgument(node) ? &node : nullptr;
  } else if ((isText || node.code == TXR_END_PARA) && hidden_->IsTextHidden()) {
    hasHiddenText_ = true;
  } else {
    if (pendingNote_ && (isText || (EndsParagraph(node.code) && !hasHiddenText_)))
      SendNode(*std::exchange(pendingNote_, nullptr));
    if (pendingLink_ && isText) SendNode(*std::exchange(pendingLink_, nullptr));
    hasVisibleText_ |= isText;
    SendNode(node);
  }
}

void FormattedTextExporter::SendNode(const RecordContent::Node& node) {
  const uintptr_t a = content_.FirstArgument(node), b = content_.SecondArgument(node);
  const tagTAVID* const id = ToPointer<tagTAVID>(a);
  switch (node.code) {
    case TXR_TAB:
      return SendTabs(static_cast<uint32_t>(a));
    case TXR_FIELD:
    case TXR_HIGHLIGHTER:
      return SendSpan(node.code, a != 0, *ToPointer<tagTAVID>(b));
    case TXR_CHAR_STYLE:
      return SendCharStyle(id);
    case TXR_PARA_STYLE:
      if (id) SendParaStyle(*id);
      return;
    case TXR_LINK:
      EndLink();
      if (a) SendLink(content_.Link(node), ToPointer<tagTAVID>(b));
      return;
    case TXR_NOTE:
      return SendNote(content_.Link(node));
    case TXR_JUMPDEST:
      return SendNamedPosition(TF_JUMPDEST, Tav_GetDestinationNameA, *id);
    case TXR_BOOKMARK:
      if (source_.acceptsBookmarks) SendNamedPosition(TF_BOOKMARK, Tav_GetBookmarkNameA, *id);
      return;
    case TXR_PICTURE:
      return SendObject(*id, b);
    default:
      return SendPlainCode(node.code, a, b);
  }
}

// Sends a node whose arguments are plain numbers or data, without an ID that must be replaced by a name.
void FormattedTextExporter::SendPlainCode(uint32_t code, uintptr_t firstArgument, uintptr_t secondArgument) {
  const void* const data = ToPointer<void>(firstArgument);
  switch (code) {
    case TXR_TEXT:
      source_.SendCode(TF_TEXT, data, secondArgument);
      break;
    case TXR_COMMENT:
      source_.SendCode(TF_COMMENT, data, secondArgument);
      break;
    case TXR_NEW_LINE:
      source_.SendCode(TF_END_LINE);
      break;
    case TXR_END_PARA:
      source_.SendCode(TF_END_PARA);
      break;
    case TXR_PAGE_BREAK:
      source_.SendCode(TF_PAGE_BREAK);
      break;
    case TXR_PARA_PROXIMITY:
      source_.SendCode(TF_PARA_PROXIMITY);
      break;
    case TXR_SENT_PROXIMITY:
      source_.SendCode(TF_SENT_PROXIMITY);
      break;
    case TXR_GENERATE:
      source_.SendCode(TF_GENERATE, nullptr, firstArgument);
      break;
    case TXR_HARD_SPACE:
      if (source_.SendCode(TF_HARD_SPACE) != 0) source_.SendCode(TF_TEXT, " ", 1);
      break;
    case TXR_CUSTOM_HEADING:
      if (content_.GetHeading() != RecordContent::Heading::kDefault)
        source_.SendCode(TF_CUSTOM_HEADING, nullptr, FLTHEADING_END);
      break;
    case TXR_CHARFORMAT:
      hasCharFormat_ = ToPointer<tagTAVCHARA>(firstArgument)->mask != 0;
      source_.SendCode(TF_CHARFORMAT, data, secondArgument);
      break;
    case TXR_PARAFORMAT:
      if (data) source_.SendCode(TF_PARAFORMAT, data);
      break;
    case TF_PARA_EXTRAINFO:
      if (source_.acceptsParagraphCounts)
        source_.acceptsParagraphCounts =
            source_.SendCode(TF_PARA_EXTRAINFO, nullptr, secondArgument) != TFERR_NOT_HANDLED;
      break;
    default:
      if (code >= TXR_TOKEN_COUNT || (source_.options.sendsTokens && IsRawToken(code)))
        source_.SendCode(static_cast<TFCODE>(code), data, secondArgument);
  }
}

void FormattedTextExporter::SendTabs(uint32_t count) {
  if (source_.SendCode(TF_TABS, nullptr, count) == 0) return;
  for (uint32_t i = 0; i < count; ++i) source_.SendCode(TF_TAB);
}

void FormattedTextExporter::SendStyleCode(TFCODE code, const char* name, CharDefinition::Read read,
                                          const tagTAVID& id) {
  if (source_.options.definesOnApply) {
    source_.SendCode(code, name, CharDefinition(read, source_.infobase, id).GetDefinition());
  } else {
    source_.SendCode(code, name);
  }
}

void FormattedTextExporter::SendSpan(uint32_t token, bool isBegin, const tagTAVID& id) {
  const bool isField = token == TXR_FIELD;
  if (isField && !source_.allowsDefinitions) return;
  const ItemName name(isField ? Tav_GetFieldNameA : Tav_GetHighlighterNameA, source_.infobase, id);
  if (!name) return;
  if (isBegin) {
    SendStyleCode(isField ? TF_FIELD : TF_PEN, name.Text(), isField ? ReadFieldFormat : Tav_ReadHighlighterA,
                  id);
  } else {
    source_.SendCode(isField ? TF_END_FIELD : TF_END_PEN, name.Text());
  }
}

void FormattedTextExporter::SendCharStyle(const tagTAVID* id) {
  if (charStyle_ && *charStyle_) source_.SendCode(TF_END_CHAR_STYLE, charStyle_->Text());
  charStyle_.reset();
  if (id && charStyle_.emplace(Tav_GetCharStyleNameA, source_.infobase, *id))
    SendStyleCode(TF_CHAR_STYLE, charStyle_->Text(), Tav_ReadCharStyleA, *id);
}

void FormattedTextExporter::SendParaStyle(const tagTAVID& id) {
  const ItemName name(Tav_GetParaStyleNameA, source_.infobase, id);
  if (!name) return;
  if (source_.options.definesOnApply) {
    source_.SendCode(TF_PARA_STYLE, name.Text(),
                     StyleDefinition(Tav_ReadParaStyleA, source_.infobase, id).GetDefinition());
  } else {
    source_.SendCode(TF_PARA_STYLE, name.Text());
  }
}

void FormattedTextExporter::SendNamedPosition(TFCODE code, ItemName::Get getName, const tagTAVID& id) {
  const ItemName name(getName, source_.infobase, id);
  if (name && source_.SendCode(code, name.Text()) == TFERR_NOT_HANDLED && code == TF_BOOKMARK)
    source_.acceptsBookmarks = false;
}

void FormattedTextExporter::SendObject(const tagTAVID& id, uintptr_t placement) {
  const ItemName name(Tav_GetObjectNameA, source_.infobase, id);
  if (!name) {
    source_.host.LogFailure(0, msg::kObjectNotFound);
    return;
  }
  const EmbeddedObjectExporter::Kind kind = objects_.ExportObject(id, name.Text()).kind;
  if (kind == EmbeddedObjectExporter::Kind::kVersion31) {
    const std::string handler = objects_.GetHandlerName(id);
    const FLTOBJECTNAME named{.className = handler.c_str(), .name = name.Text()};
    source_.SendCode(TF_31_OBJECT, &named, placement);
  } else if (kind == EmbeddedObjectExporter::Kind::kClassObject) {
    const ItemName className(Tav_GetObjectClassA, source_.infobase, id);
    const FLTOBJECTNAME named{.className = className.Text(), .name = name.Text()};
    source_.SendCode(TF_CLASS_OBJECT, &named, placement);
  } else if (kind != EmbeddedObjectExporter::Kind::kNone) {
    source_.SendCode(kind == EmbeddedObjectExporter::Kind::kOle ? TF_OLE_OBJECT : TF_BRIXA_OBJECT,
                     name.Text(), placement);
  }
}

}  // namespace framework::infobase
