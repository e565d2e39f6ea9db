#include "controls/document/clipboard/copying_and_pasting.h"

#include "controls/document/clipboard/copied_link_queries.h"
#include "controls/document/clipboard/copied_style_and_field_types.h"
#include "controls/document/clipboard/formatted_text_serialization.h"
#include "controls/document/clipboard/style_and_field_id_remapper.h"
#include "controls/document/clipboard/style_and_field_serialization.h"
#include "controls/document/clipboard/unicode_conversion.h"
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/text/token_to_record_converter.h"
#include "platform/code_page.h"
#include "query/tokens.h"

namespace document {

using controls::Check;

namespace {

constexpr uint32_t kLoggedAsCopied = 1;

common::Bytes BytesOf(std::string_view data) {
  return {reinterpret_cast<const uint8_t*>(data.data()), data.size()};
}

// Replaces a character with another one. If `withHardSpace` is true, this applies only to text whose font has
// a nonbreaking space. If it is false, this applies only to text whose font has none.
Record ReplaceCharacter(Typesetter& typesetter, const Record& record, char from, char to,
                        bool withHardSpace) {
  return TransformParagraphs(record, {}, [&](const ParagraphPtr& paragraph, uint32_t) -> ParagraphPtr {
    if (paragraph->text.find(from) == std::string::npos) return paragraph;
    auto changed = std::make_shared<Paragraph>(*paragraph);
    auto start = changed->text.begin();
    for (const Run& run : changed->runs) {
      const auto end = changed->text.begin() + run.end;
      if (HasHardSpace(typesetter.GetCharLook(typesetter.GetParaLook(record.level, *paragraph), run)) ==
          withHardSpace)
        std::replace(start, end, from, to);
      start = end;
    }
    return changed;
  });
}

// If the selection starts after the first character of a paragraph, the paragraph's note isn't copied: it
// belongs to the start of the paragraph. Pasting would otherwise add it to another paragraph.
Record RemoveNoteBeforeSelection(Record record, uint32_t selectionStart) {
  const TextLocation start = record.Locate(selectionStart);
  if (start.offset == start.paragraphStart || !start.paragraph->note) return record;
  return TransformParagraphs(record, {selectionStart, selectionStart + 1},
                             [](const ParagraphPtr& paragraph, uint32_t) {
                               auto changed = std::make_shared<Paragraph>(*paragraph);
                               changed->note = nullptr;
                               return changed;
                             });
}

class FormattedCopy {
 public:
  explicit FormattedCopy(tagTAV* infobase) : infobase_(infobase), definitions_(infobase) {}

  bool operator()(uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_FIELD && IsForPopups(IdFromTokenValue(b))) return true;
    // If only some cells of a table are selected, each of them is copied as a paragraph, and empty cells are
    // left out.
    if (token == kTokenLooseCell) {
      if (!std::exchange(hasText_, false)) return true;
      token = TXR_END_PARA;
    }
    hasText_ |= token == TXR_TEXT || token == TXR_PICTURE || token == TXR_GENERATE;
    definitions_.AddFromToken(token, a, b);
    SendWithItemNames(infobase_, sink_, token, a, b);
    return true;
  }

  size_t GetSize() const { return tokens_.out.size(); }

  std::string Finish() {
    WriteToken(tokens_, kTokenEnd);
    tagTAVID source{};
    Check(Tav_GetID(infobase_, &source));
    ClipboardWriter whole;
    Code(whole, source);
    whole.Bytes<uint32_t>(tokens_.out);
    return whole.out + definitions_.Finish();
  }

 private:
  static int Write(void* self, uint32_t token, uintptr_t a, uintptr_t b) {
    WriteToken(static_cast<FormattedCopy*>(self)->tokens_, token, a, b);
    return 1;
  }

  // Returns whether this is the field that contains the text of all notes or all popups. Text that was copied
  // from a note must not stay in this field, because some infobases exclude it from ordinary queries.
  bool IsForPopups(const tagTAVID& field) const {
    char name[TAV_NAME_SIZE] = "";
    Tav_GetFieldNameA(infobase_, &field, name);
    return platform::EqualNoCase(name, query::kNoteField) || platform::EqualNoCase(name, query::kPopupField);
  }

  tagTAV* infobase_;
  DefinitionWriter definitions_;
  ClipboardWriter tokens_;
  TokenSink sink_{Write, this};
  bool hasText_ = false;
};

struct ClipboardContent {
  tagTAVID source{};
  std::string tokens;
  CopiedDefinitions definitions;
};

// Adapts a token to the position where the text is inserted. Breaks that aren't possible there become
// paragraph ends, and unsuitable formats are left out.
uint32_t FitToken(uint32_t token, bool isForCell, bool hasPage) {
  constexpr uint32_t kLeftOut = TXR_MARK_A;
  const bool isBreak = token == TXR_RECORD_BREAK || (token >= TXR_END_PARA && token <= TXR_END_TABLE);
  const bool isStructure = token == TXR_LEVEL_ID || token == TXR_CUSTOM_HEADING || token == TXR_PAGE_BREAK ||
                           (token >= TXR_BEGIN_TABLE && token <= TXR_CELLFORMAT);
  if (isForCell && isStructure) return kLeftOut;
  return (isForCell && isBreak) || (!hasPage && token == TXR_RECORD_BREAK) ? uint32_t{TXR_END_PARA} : token;
}

Fragment Build(Editor& editor, const ClipboardContent& content, bool isFromOpenInfobase,
               const StyleAndFieldIdRemapper* ids) {
  const bool isForCell = IsInsertingInCell(editor.GetView()), hasPage = editor.Records().Page();
  TokenToRecordConverter builder(TokenOrder::kRange);
  TokenSink into(TokenToRecordConverter::OnToken, &builder);
  auto map = [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (ids)
      ids->SendMappedToken(into, token, a, b);
    else
      into.Send(token, a, b);
    return !into.IsRefused();
  };
  TokenSink mapped(map);
  auto fit = [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_RECORD_BREAK) editor.GetProgress().ReportActivity();
    SendWithItemIds(editor.Infobase(), isFromOpenInfobase, mapped, FitToken(token, isForCell, hasPage), a, b);
    return !mapped.IsRefused();
  };
  TokenSink sink(fit);
  ReadTokens(BytesOf(content.tokens), sink);
  std::optional<Fragment> fragment = builder.FinishFragment();
  if (!fragment) throw common::DamagedBytes();
  return std::move(*fragment);
}

ClipboardContent Read(std::string_view data) {
  ClipboardContent content;
  ClipboardReader in(BytesOf(data));
  Code(in, content.source);
  in.Bytes<uint32_t>(content.tokens);
  const size_t start = sizeof(tagTAVID) + sizeof(uint32_t) + content.tokens.size();
  content.definitions = ReadDefinitions(BytesOf(data.substr(start)));
  return content;
}

}  // namespace

CopiedText Copy(Editor& editor) {
  DocumentViewModel& view = editor.GetView();
  const Selection selection = view.GetSelection();
  Typesetter& typesetter = view.GetTypesetter();
  tagTAV* const infobase = typesetter.GetSettings().infobase;
  const uint32_t count = selection.end.record - selection.start.record + 1;
  if (tagTAVPAGE* const page = view.Records().Page())
    Check(Tav_LogPageRecords(page, kLoggedAsCopied, selection.start.record, count));
  editor.GetProgress().BeginWork(DOCUMENT_WORK_COPYING);
  if (count > 1) editor.GetProgress().AddExpectedSteps(count);
  const uint64_t externalChanges = view.Records().ExternalChangeCount();
  CopiedText copied;
  FormattedCopy formatted(infobase);
  TokenSink sink(formatted);
  ForEachSelectedRecord(view.Records(), selection, [&](const Record& record, const SelectedPart& part) {
    // The clipboard makes several copies of the data.
    editor.GetProgress().BeginStep(4 * (copied.plain.size() + formatted.GetSize()));
    // If a record can't be read, it shows an error message. Throw in that case, because cutting or moving the
    // text would replace it with that message.
    if (part.from < part.to) CheckReadable(record);
    AppendPlainText(typesetter, record, part, copied.plain);
    if (infobase) {
      const Record text = ReplaceCharacter(typesetter, record, kHardSpace, ' ', false);
      WriteTokenRange(RemoveNoteBeforeSelection(text, part.from), part.from, part.to, sink, part.cells);
    }
    // If the last of several records isn't copied to its end, its level is still needed.
    if (infobase && count > 1 && part.to > 0 && part.to < record.Length())
      sink.Send(TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&record.level));
    return true;
  });
  // If reading has loaded other users' changes, the indexes of records may have changed, so a record may have
  // been skipped.
  if (view.Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  if (infobase) copied.formatted = formatted.Finish();
  return copied;
}

void PasteFormattedText(Editor& editor, std::string_view data, bool isFromOpenInfobase, const Cut* cut) {
  const uint64_t externalChanges = editor.Records().ExternalChangeCount();
  tagTAVID target{};
  Check(Tav_GetID(editor.Infobase(), &target));
  ClipboardContent content;
  Fragment fragment;
  try {
    content = Read(data);
    fragment = Build(editor, content, isFromOpenInfobase, nullptr);
  } catch (const common::DamagedBytes&) {
    controls::Fail(ZRCTRL_FAILED, msg::kDamagedClipboard);
  }
  for (const Record& record : fragment) {
    editor.GetProgress().ReportActivity();
    CheckStorable(record);
  }
  editor.LockSelectedRecords();
  const bool hasSameId = content.source == target;
  // `StyleAndFieldIdRemapper` checks whether the infobase contains any text, so unwritten changes must be
  // written first.
  if (!hasSameId) editor.GetRecordWriter().Flush();
  const StyleAndFieldIdRemapper ids(editor.Infobase(), content.definitions,
                                    !hasSameId           ? StyleAndFieldIdRemapper::Source::kOther
                                    : isFromOpenInfobase ? StyleAndFieldIdRemapper::Source::kSame
                                                         : StyleAndFieldIdRemapper::Source::kCopy);
  if (!hasSameId || ids.IsMappingNeeded()) {
    editor.GetHost().ApplyPendingChanges();
    fragment = Build(editor, content, isFromOpenInfobase, &ids);
  }
  if (fragment.size() == 1)
    fragment[0].level = editor.Records().Text(editor.GetView().GetSelection().end.record).level;
  for (Record& record : fragment) {
    editor.GetProgress().ReportActivity();
    record =
        ReplaceCharacter(editor.GetView().GetTypesetter(), record, kHardSpaceCharacter, kHardSpace, true);
  }
  if (cut && !cut->infobasePath.empty() && cut->infobasePath == GetPathForMovedRecords(editor))
    RestoreRecordIds(*cut, fragment);
  if (editor.Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  InsertFragment(editor, std::move(fragment), UndoKind::kPaste, cut && cut->IsMissing());
}

void PastePlainText(Editor& editor, std::string_view utf8) {
  // Delete the selection first, because the character set depends on the position where the text is inserted.
  DeleteSelection(editor, DeletionKind::kReplace);
  const auto [encoded, newFormat] = EncodeForCaret(editor.GetView(), utf8);
  if (encoded.text.empty()) {
    const uint32_t reason = utf8.empty() ? msg::kEmptyClipboard : msg::kCharactersLeftOut;
    throw CommandAborted(ZRCTRL_FAILED, controls::Ctl_Text(reason));
  }
  if (newFormat) SetCharFormat(editor, *newFormat);
  InsertText(editor, encoded.text, UndoKind::kPaste);
  if (encoded.missingCount > 0) controls::Fail(ZRCTRL_FAILED, msg::kCharactersLeftOut);
  if (!encoded.hasAccents) controls::Fail(ZRCTRL_FAILED, msg::kAccentsLeftOut);
}

}  // namespace document
