// The component of one query dialog, with the infobase that it is asked about.
#pragma once

#include <memory>
#include <optional>

#include "controls/lists.h"
#include "query/binding/binding.h"
#include "query/completion.h"

namespace controls {

class DialogComponent {
 public:
  // When there is none of that name, `usual` stands in.
  DialogComponent(std::string_view name, std::string_view defaultName);

  void SetInfobase(tagTAV* infobase, tagTAVBINDER* binder);
  tagTAV* Infobase() const { return infobase_; }
  tagTAVBINDER* Binder() const { return binder_; }
  bool IsOlderInfobase() const;

  const query::QueryComponentBinding& Binding() const { return *binding_; }
  bool HasMap() const { return binding_->GetEntryPoints().Query_TranslateMapA; }
  bool HasWordLists() const { return binding_->GetEntryPoints().Query_GetIteratorInfoA; }

  // The query in the current syntax, where it is one of version 3.1; else as it is.
  std::string ConvertToCurrentSyntax(const std::string& typed) const;

  // The list that suits the caret. It lives as long as one of these, which must go before the infobase does.
  struct WordList {
    std::shared_ptr<tagVLISTBOXITERATOR> iterator;  // null when there is none, or it cannot be had
    std::string label, position;
    query::ListRequest request{QUERYLIST_NONE};
  };
  // Keeps the iterator of `shown` while the same list is wanted.
  WordList ChooseWordList(query::TypedQuery typed, const WordList& current) const;

  // None when the component cannot do that.
  std::optional<query::TypedQuery> CompleteQuery(query::TypedQuery typed, const char* entry,
                                                 bool force) const;

 private:
  WordList MakeOwnList(const tagQUERYSTRINGA& record) const;
  std::shared_ptr<tagVLISTBOXITERATOR> MakeIterator(const query::ListRequest& request) const;
  int32_t CreateHeadingIterator(const query::ListRequest& request, tagTAVITERATOR** handle) const;

  std::shared_ptr<query::QueryComponentBinding> binding_;
  bool isAdvanced_;
  tagTAV* infobase_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;
};

}  // namespace controls
