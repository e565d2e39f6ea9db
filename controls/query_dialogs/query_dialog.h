// The dialog for the query language, with word list, map and count. Link dialog and templates are kinds of
// it.
#pragma once

#include "controls/query_dialogs/search_dialog.h"
#include "controls/query_dialogs/word_helper.h"
#include "platform/desk/loop.h"

namespace controls {

class QueryDialog : public SearchDialog {
 public:
  // The first field starts with `query`, which has no prefix.
  QueryDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& record, DialogComponent component,
              std::string query);

 protected:
  std::string GetQuery() override;
  virtual FieldContext GetFieldContext(int) { return {}; }

  bool UpdateData(bool save) override;
  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;
  void OnHelp(int) override { SendHelp(QUERYDLG_QUERY); }
  intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // The word list holds a part of the component's infobase; it starts anew with whatever that is then.
  void StartWordList();
  void StopWordList() { wordHelper_.reset(); }

 private:
  void OnRestored() override;
  void OnFound(const LiveSearch::SearchResult& found) override;
  void ShowSearching(bool isSearching) override;

  bool FilterKey(ZWND target, desk::Keystroke stroke);
  void AcceptUnlessCompleting(bool appliesToAll);
  std::string GetHitCountText() const;

  std::string firstQuery_, hitsFormat_, status_;
  tagTAVID partition_{};
  std::optional<WordHelper> wordHelper_;
  desk::Subscription keys_, mouse_;
};

// The component that the prefix of `query` names, else the record's, else the advanced one.
DialogComponent ComponentFor(std::string_view query, const tagQUERYDLGA& record);
// For the record's binder, which must be there.
DialogComponent AttachBinder(DialogComponent component, const tagQUERYDLGA& record);

// The record of the functions that take their arguments one by one, and the way back from it.
tagQUERYDLGA MakeRecord(tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query, uint32_t size,
                        const int32_t* checkedBranches, const int32_t* applyToAll);
template <class Value>
void StoreIfNotNull(Value* target, const Value& value) {
  if (target) *target = value;
}

}  // namespace controls
