#include "controls/document/window/moved_text_recovery.h"

#include <ranges>

#include "controls/document/clipboard/copying_and_pasting.h"
#include "controls/document/editor/insertion_point.h"

namespace document {

struct Cut {
  std::shared_ptr<CutText> cutText;
  std::string formattedText;
  ZWND window = nullptr;
  std::weak_ptr<tagTAV* const> infobase;  // see `InfobaseConnection::GetTrackedInfobase`
  Record record;                          // the caret's record right after the cut
  uint32_t offset = 0;
  std::optional<UndoSteps::Step> deletion;
};

namespace {

struct Move {
  std::shared_ptr<const Cut> cut;
  ZWND target;
};

std::vector<Move>& GetMoves() {
  static auto* const moves = new std::vector<Move>;
  return *moves;
}

void InsertWhereItWasCut(DocumentWindow& window, const Cut& cut) {
  window.ApplyPendingChanges();
  const std::shared_ptr<tagTAV* const> infobase = cut.infobase.lock();
  InfobaseConnection& connection = window.GetInfobaseConnection();
  if (!infobase || *infobase != connection.Infobase()) return;
  // After the cut, the user may have switched to a view that hides the record, for example to find the end
  // note.
  if (!window.GetEditor().GetRecordWriter().FindIndex(cut.record.id))
    window.UpdateView([&] { connection.SetViewMode(DOCUMENT_VIEW_ALL); });
  window.Edit(Right::kText, [&](Editor& editor) {
    const std::optional<uint32_t> index = editor.GetRecordWriter().FindIndex(cut.record.id);
    if (index && cut.deletion && HasSameText(editor.Records().Text(*index), cut.record))
      return InsertDeletedTextAgain(editor, *cut.deletion, *index);
    Position place = editor.GetView().GetSelection().caret;  // only used if the record was deleted
    if (index) place = {*index, std::min(cut.offset, editor.Records().Text(*index).Length() - 1)};
    editor.GetView().Select(place, place);
    PasteFormattedText(editor, cut.formattedText, true, FragmentSource::kCut);
  });
  cut.cutText->isOnlyOnClipboard = false;
}

}  // namespace

std::shared_ptr<const Cut> DescribeCut(DocumentWindow& window, const std::shared_ptr<CutText>& cutText,
                                       std::string formattedText) {
  const Position caret = window.GetView().GetSelection().caret;
  std::optional<UndoSteps::Step> deletion = FindDeletionAtCaret(window.GetEditor());
  if (!deletion) deletion = FindEmptiedCellsAtCaret(window.GetEditor());
  return std::make_shared<Cut>(Cut{
      cutText, std::move(formattedText), window.Window(), window.GetInfobaseConnection().GetTrackedInfobase(),
      window.GetView().Records().Text(caret.record), caret.offset, std::move(deletion)});
}

void RememberPasteOfCutText(DocumentWindow& window, const std::shared_ptr<const Cut>& cut) {
  // In all other windows, the paste can't be undone alone.
  const bool canUndoPaste = window.GetEditor().GetUndoSteps().MaxCommandCount() == UndoSteps::kKeepAllSteps;
  if (canUndoPaste && cut && cut->window != window.Window()) GetMoves().push_back({cut, window.Window()});
}

void ReturnMovedTexts(ZWND closedWindow) {
  const auto isMovedThere = [&](const Move& move) { return move.target == closedWindow; };
  std::vector<Move> returning;
  std::ranges::copy_if(GetMoves(), std::back_inserter(returning), isMovedThere);
  std::erase_if(GetMoves(), isMovedThere);
  // Return the text that was cut last first, so that each text finds its surroundings as they were.
  for (const Move& move : std::views::reverse(returning)) {
    const Cut& cut = *move.cut;
    if (!cut.cutText->isOnlyOnClipboard) continue;
    controls::CallControl<DocumentWindow>(cut.window,
                                          [&](DocumentWindow& window) { InsertWhereItWasCut(window, cut); });
  }
}

}  // namespace document
