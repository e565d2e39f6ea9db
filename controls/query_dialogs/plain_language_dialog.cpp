// The dialog for a question in plain language.
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/query_dialogs/query_dialog.h"
#include "controls/templates/control_kinds.h"
#include "query/conversion/query_plugin_prefix.h"

namespace controls {
namespace {

using namespace desk;
using templates::kFirstField;

constexpr uint32_t kNaturalDialog = 103;

// A component that the caller names takes precedence over the natural-language one.
// ConnectToBinder throws if there is no binder, and since this runs while the base class is being
// initialized, no dialog appears in that case.
LoadedQueryPlugin NaturalComponent(const tagQUERYDLGA& parameters) {
  return ConnectToBinder(
      {parameters.component ? parameters.component : query::kNaturalComponent, query::kNaturalComponent},
      parameters);
}

class NaturalDialog : public SearchDialog {
 public:
  NaturalDialog(ZWND parent, tagQUERYDLGA& parameters)
      : SearchDialog(kNaturalDialog, parent, parameters, NaturalComponent(parameters), 0) {}

 private:
  bool UpdateData(bool) override {
    // The user sees the question without the prefix that names a component.
    Dlg_SetText(Window(), kFirstField, query::SplitPrefix(GetQueryText(parameters_)).query);
    return true;
  }
  void OnHelp(int) override { SendHelp(QUERYDLG_NATURAL); }

  std::string GetQuery() override { return Dlg_Text(Window(), kFirstField); }
  std::string GetOptions() override {
    // A maximum of 0 means that the caller set no limit, so no option is added.
    return parameters_.maxHits ? query::MakeMaxHitsOption(parameters_.maxHits) : "";
  }

  void ShowSearching(bool isSearching) override {
    SearchDialog::ShowSearching(isSearching);
    // OK can't be clicked while a search is running, and is enabled again when this is called with
    // false.
    Dlg_Enable(Window(), kIdOk, !isSearching);
  }
};

}  // namespace
}  // namespace controls

using namespace controls;

int32_t NaturalQuery_DialogExA(ZWND parent, tagQUERYDLGA* dialog) {
  return Guarded([&] { return NaturalDialog(parent, *dialog).Run(); });
}

int32_t NaturalQuery_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query,
                             uint32_t size, int32_t* checkedBranches, uint32_t maxHits) {
  // The null pointer leaves out QUERYDLG_APPLY_TO_ALL, because this function has no way to return
  // that choice.
  tagQUERYDLGA parameters = MakeDialogParameters(binder, history, query, size, checkedBranches, nullptr);
  parameters.maxHits = maxHits;
  const int32_t result = NaturalQuery_DialogExA(parent, &parameters);
  // This is stored whatever the result is. If the dialog fails early, the caller gets its own
  // value back.
  StoreIfNotNull(checkedBranches, parameters.checkedBranches);
  return result;
}
