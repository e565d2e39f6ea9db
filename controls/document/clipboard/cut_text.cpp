#include "controls/document/clipboard/cut_text.h"

#include "controls/document/editor/duplicate_bookmark_removal.h"
#include "controls/document/editor/record_serialization.h"

namespace document {

std::string GetPathForMovedRecords(Editor& editor) {
  char path[TAV_PATH_SIZE] = "", master[TAV_PATH_SIZE] = "";
  if (!editor.Records().Page() || !editor.GetRecordWriter().ShowsAllRecords()) return {};
  if (Tav_GetMasterUILA(editor.Infobase(), master) == TAV_OK && *master) return {};
  return Tav_GetUILA(editor.Infobase(), path) == TAV_OK ? path : "";
}

void RestoreRecordIds(const Cut& cut, Fragment& pasted) {
  const Replacement& deleted = *cut.deletion.replacement;
  const AdjacentRecords records{deleted.fragment, cut.deletion.middle};
  if (pasted.size() != records.size()) return;  // the records were pasted as paragraphs
  // The last record, and possibly the first one, still exist, because only a part of them was cut.
  for (size_t index = deleted.from.offset > 0 ? 1 : 0; index + 1 < pasted.size(); ++index)
    pasted[index].id = records.IdAt(index);
}

bool PutBack(Editor& editor, const Cut& cut, uint32_t recordIndex) {
  const Record& record = editor.Records().Text(recordIndex);
  if (record.id != cut.record.id || !AreStoredAlike(record, cut.record)) return false;
  const uint64_t externalChanges = editor.Records().ExternalChangeCount();
  Replacement replacement = *cut.deletion.replacement;
  Position caret = cut.deletion.caret;
  replacement.from.record = replacement.to.record = caret.record = recordIndex;
  const AdjacentRecords records{std::exchange(replacement.fragment, {}), cut.deletion.middle};
  for (size_t index = 0; index < records.size(); ++index)
    replacement.fragment.push_back(records.GetRecord(index));
  RemoveDuplicateMarks(editor, replacement.fragment, cut.record.id);
  if (editor.Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  editor.Replace(UndoKind::kPaste, replacement, caret, cut.deletion.headingsBefore, cut.deletion.idsAbove);
  // If the text was cut from table cells, the whole table was replaced. Put the caret after the text in the
  // first of these cells.
  const TextLocation place = editor.Records().Locate(caret);
  if (replacement.from != replacement.to && place.cell)
    editor.GetView().MoveCaret({caret.record, place.CellEnd() - 1}, false);
  return true;
}

}  // namespace document
