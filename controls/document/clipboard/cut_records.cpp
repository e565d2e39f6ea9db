/*
 * Hands the IDs of cut records out again when equal text is pasted. `Add` collects the IDs in an
 * object under a hash of the characters, `SaveAsLastCut` moves this object into the single
 * instance of the process, and `RestoreIds` reads only that instance, so each saved cut replaces
 * the previous one.
 */
#include "controls/document/clipboard/cut_records.h"

#include "controls/document/text/plain_record_text.h"

namespace document {
namespace {

size_t HashText(const Record& record) {
  return std::hash<std::string>()(GetCharacters(record));
}

}  // namespace

CutRecords& CutRecords::Last() {
  static auto* const last = new CutRecords;
  return *last;
}

std::string CutRecords::GetInfobasePath(Editor& editor) {
  char place[TAV_PATH_SIZE] = "", master[TAV_PATH_SIZE] = "";
  if (!editor.Records().Page() || !editor.GetRecordWriter().ShowsAllRecords()) return {};
  if (Tav_GetMasterUILA(editor.Infobase(), master) == TAV_OK && *master) return {};
  return Tav_GetUILA(editor.Infobase(), place) == TAV_OK ? place : "";
}

void CutRecords::Add(const Record& record) {
  ids_[HashText(record)].push_back(record.id);
}

void CutRecords::SaveAsLastCut(Editor& editor) && {
  infobase_ = GetInfobasePath(editor);
  Last() = std::move(*this);
}

void CutRecords::RestoreIds(Editor& editor, Fragment& fragment) {
  const auto& ids = Last().ids_;
  const bool isBack =
      !ids.empty() && !Last().infobase_.empty() && Last().infobase_ == GetInfobasePath(editor);
  std::map<size_t, size_t> taken;
  for (Record& record : fragment) {
    record.id = {};
    const auto alike = isBack ? ids.find(HashText(record)) : ids.end();
    if (alike == ids.end()) continue;
    // Counts per hash, so records with equal text take the stored IDs in order. If two IDs are
    // stored and three such records are pasted, the third stays without one.
    const size_t next = taken[alike->first]++;
    if (next < alike->second.size()) record.id = alike->second[next];
  }
}

}  // namespace document
