// The query component that a dialog uses, and the infobase that is searched. A query component is a library
// that translates what the user types into the engine's query language.
#pragma once

#include <memory>
#include <optional>

#include "controls/list_box_and_combo_box.h"
#include "query/conversion/query_plugin_loader.h"
#include "query/query_autocompleter.h"

namespace controls {

class LoadedQueryPlugin {
 public:
  // Starts the component called `name`, or the one called `defaultName` if there is no such component.
  LoadedQueryPlugin(std::string_view name, std::string_view defaultName);

  void SetInfobase(tagTAV* infobase, tagTAVBINDER* binder);
  tagTAV* Infobase() const { return infobase_; }
  tagTAVBINDER* Binder() const { return binder_; }
  bool IsInfobaseInOlderFormat() const;

  const query::QueryComponentBinding& Binding() const { return *binding_; }
  bool HasQueryMap() const { return binding_->GetEntryPoints().Query_TranslateMapA; }
  bool HasWordLists() const { return binding_->GetEntryPoints().Query_GetIteratorInfoA; }

  // Converts a query from the syntax of version 3.1 to the current one. Other queries are returned unchanged.
  std::string ConvertToCurrentSyntax(const std::string& typed) const;

  // The list of words or names that can be inserted at the caret. All copies share one iterator, and must be
  // destroyed before the infobase is closed.
  struct WordList {
    std::shared_ptr<tagVLISTBOXITERATOR> iterator;  // null if there is no list, or if it can't be read
    std::string label, position;
    query::ListRequest request{QUERYLIST_NONE};
  };
  // Returns the list of words or names that can be inserted at the caret. If this is the same list as
  // `current`, the result uses the same iterator.
  WordList ChooseWordList(query::TypedQuery typed, const WordList& current) const;
  // Reports whether the list contains numbers, dates or times.
  bool IsListOfValues(const WordList& list) const;

  // Returns the query after an entry of the list has been inserted at the caret. If `force` is false, the
  // entry is inserted only if it begins with what the user has typed. Returns nullopt if the component can't
  // do this.
  std::optional<query::TypedQuery> CompleteQuery(query::TypedQuery typed, const char* entry,
                                                 bool force) const;

 private:
  WordList MakeComponentWordList(const tagQUERYSTRINGA& record) const;
  std::shared_ptr<tagVLISTBOXITERATOR> MakeIterator(const query::ListRequest& request) const;
  int32_t CreateHeadingIterator(const query::ListRequest& request, tagTAVITERATOR** handle) const;

  std::shared_ptr<query::QueryComponentBinding> binding_;
  bool isAdvanced_;
  tagTAV* infobase_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;
};

}  // namespace controls
