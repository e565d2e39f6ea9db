// Links that change what a view shows: jumps to a destination, queries, and links to objects.
#include "controls/picture_and_object_pane.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "platform/desk/common_dialogs.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/destination_infobase.h"
#include "reader/view/links/link.h"
#include "reader/view/links/stored_link_query_reader.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::LinkType;
using uikit::Brevio_Fail;
using uikit::CheckControlResult;
using uikit::CheckManagerResult;

bool IsOlderFormat(ZWND view) {
  return Tav_GetInfobaseVersion(TavView_GetTav(view)) < kCurrentQuerySyntax;
}

class CInterLink : public CLink {
 public:
  CInterLink(ZWND view, common::LinkData data) : CLink(view), data_(std::move(data)) {}

  bool Execute() override { return PrepareSourceAndDestination() && Arrive(); }

  bool RepeatInView(ZWND view) override {
    source_ = destination_ = view;
    return Arrive();
  }

  std::optional<Description> DescribeForHistory() const override {
    return LeavesInfobase() ? std::nullopt : std::optional(DescribeWithin());
  }

  std::optional<CViewState> SaveStateBefore() const override {
    const bool losesQuery = LeavesInfobase() || data_.type == LinkType::kQuery;
    return losesQuery ? CViewState::SaveWithQuery(source_) : CViewState::Save(source_);
  }

 protected:
  // Follows the link in the destination view, which already shows the right infobase.
  virtual bool Arrive() = 0;
  virtual Description DescribeWithin() const = 0;

  bool LeavesInfobase() const { return common::IsInterInfobaseLink(data_.type); }
  tagTAV* Infobase() const { return TavView_GetTav(destination_); }

  common::LinkData data_;

 private:
  bool PrepareSourceAndDestination() {
    if (!LeavesInfobase()) return ClosePopups();
    const bool isTypingQuery = IsTypingQuery(source_);
    const ZWND view = OpenDestinationTav(source_, data_.locator, data_.infobaseId, Frame_GetRecycleView());
    if (view) destination_ = view;
    if (view) OnOtherInfobaseShown(view, isTypingQuery);
    return view != nullptr;
  }
};

class CJumpLink : public CInterLink {
 public:
  using CInterLink::CInterLink;

 private:
  bool Arrive() override {
    if (LeavesInfobase()) {
      const int32_t result = Tav_GetDestinationIDA(Infobase(), data_.name.c_str(), &data_.id);
      if (result == TAV_NOT_FOUND) return Brevio_Fail(msg::kNoSuchDestination, {data_.name});
      if (!CheckManagerResult(result)) return false;
    }
    char name[TAV_NAME_SIZE] = "";
    if (Tav_GetDestinationNameA(Infobase(), &data_.id, name) != TAV_OK)
      return Brevio_Fail(msg::kDestinationIsGone);
    data_.name = name;

    const ZWND document = GetDocumentWindow(destination_);
    const CViewState before = CViewState::Save(destination_);
    if (!TavView_ViewRecords(destination_, kViewAllRecords)) return false;
    TavView_ActivateCtl(destination_, document);
    const int32_t result = GoToDestination(document);
    if (result == ZRCTRL_OK) return true;
    const std::string error =
        result == ZRCTRL_FAILED ? uikit::FormatResourceString(msg::kDestinationIsGone) : ZrCtrl_GetErrorA();
    before.Restore(destination_);
    uikit::Brevio_SetError(error);
    return false;
  }

  // If several documents were combined into an infobase, "#rent.doc" is the start of a document, and
  // "#rent.doc#Term" can be a bookmark in it. For web pages, these names are "#rent" and "rent#Term". If
  // there is no such bookmark, this function goes to the start of the document, as browsers do.
  int32_t GoToDestination(ZWND document) const {
    const std::string name = data_.name.starts_with('#') ? data_.name : '#' + data_.name;
    int32_t result = Document_FirstDestination(document, &data_.id);
    for (size_t end = name.rfind('#'); result == ZRCTRL_FAILED && end > 0; end = name.rfind('#', end - 1)) {
      tagTAVID start;
      if (Tav_GetDestinationIDA(Infobase(), name.substr(0, end).c_str(), &start) == TAV_OK)
        result = Document_FirstDestination(document, &start);
    }
    return result;
  }

  Description DescribeWithin() const override { return {msg::kJump, data_.name}; }
};

class CQueryLink : public CInterLink {
 public:
  CQueryLink(ZWND view, common::LinkData data)
      : CInterLink(view, std::move(data)), sourceIsOlder_(IsOlderFormat(view)) {}

 private:
  bool Arrive() override {
    if (data_.query.empty()) return true;
    if (!Decode()) return FailToFollowLink(common::GetLinkTypeName(data_.type));
    const bool found = Run();
    const std::string error = found ? "" : uikit::Brevio_GetError();
    TavView_ActivateCtl(destination_, GetDocumentWindow(destination_));
    // Although nothing was found, the view has already lost its previous query. So this counts as a
    // successful step, which the user can undo with Go Back.
    if (!error.empty()) desk::Dlg_MessageBox(nullptr, error, uikit::Brevio_GetTitle(), desk::kIconWarning);
    return true;
  }

  bool Decode() {
    if (query_) return true;
    // A link to another infobase stores the names of fields, levels and so on. Their IDs can't be used,
    // because they are different in that infobase.
    query_ = DecodeQuery(LeavesInfobase() ? nullptr : Infobase(), data_.query, sourceIsOlder_);
    if (query_ && !IsOlderFormat(destination_)) query_ = ConvertVersion31Query(Infobase(), *query_);
    return query_.has_value();
  }

  bool Run() {
    const DocumentUpdateLock frozen(GetDocumentWindow(destination_));
    OnSearched(destination_);
    return TavView_Query(destination_, *query_, kAdvancedQuery) &&
           TavView_ViewRecords(destination_, data_.showsOnlyHits ? kViewRecordsWithHits : kViewAllRecords);
  }

  Description DescribeWithin() const override { return {msg::kQuery, query_.value_or("")}; }

  const bool sourceIsOlder_;
  std::optional<std::string> query_;
};

class CObjectLink : public CInterLink {
 public:
  using CInterLink::CInterLink;

 private:
  bool Arrive() override {
    const char* className = data_.className.empty() ? "Brixa Objects" : data_.className.c_str();
    char name[TAV_NAME_SIZE] = "";
    int32_t result = TAV_OK;
    if (LeavesInfobase()) result = Tav_GetObjectIDA(Infobase(), className, data_.name.c_str(), &data_.id);
    if (result == TAV_OK) result = Tav_GetObjectNameA(Infobase(), &data_.id, name);
    if (result == TAV_NOT_FOUND) return Brevio_Fail(msg::kDestinationIsGone);
    if (!CheckManagerResult(result)) return false;
    data_.name = name;

    const ZWND control = TavView_GetHwnd(destination_, KX_CONTROL_OBJECT);
    TavView_ActivateCtl(destination_, control);
    Object_SetFitWindow(control, data_.fitsWindow || TavView_GetObjectFitToWindow(destination_));
    return CheckControlResult(Object_SetObjectID(control, &data_.id));
  }

  Description DescribeWithin() const override { return {msg::kObject, data_.name}; }
};

}  // namespace

std::shared_ptr<CLink> MakeInfobaseLinkStep(ZWND view, const common::LinkData& data) {
  switch (data.type) {
    case LinkType::kJump:
    case LinkType::kInterJump:
      return std::make_shared<CJumpLink>(view, data);
    case LinkType::kQuery:
    case LinkType::kInterQuery:
      return std::make_shared<CQueryLink>(view, data);
    case LinkType::kObject:
    case LinkType::kInterObject:
      return std::make_shared<CObjectLink>(view, data);
    default:
      return nullptr;
  }
}

}  // namespace reader
