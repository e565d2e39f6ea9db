#include "dialogs/links/other_infobase.h"

#include "platform/foreign_path.h"
#include "uikit/base/file_names.h"
#include "uikit/base/infobase_names.h"
#include "uikit/dialog/small_dialogs.h"

namespace dialogs {
namespace {

int32_t Open(ZWND owner, tagTAVSESSION* session, const std::string& locator, tagTAV** opened) {
  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  int32_t result = TAV_OK;
  do {
    result = Tav_OpenInfobaseA(session, locator.c_str(), &options, opened);
  } while (result == TAV_PASS_PHRASE &&
           uikit::PasswordDialog(nullptr, uikit::kPasswordDialog, owner, options.passPhrase,
                                 sizeof options.passPhrase, locator));
  explicit_bzero(options.passPhrase, sizeof options.passPhrase);
  return result;
}

}  // namespace

std::optional<std::string> ChooseOtherInfobase(ZWND owner) {
  desk::FileDialog request{.filters = uikit::ParseFilters(uikit::FastString(12500))};
  return desk::Dlg_OpenFile(owner, &request) ? std::optional(request.path) : std::nullopt;
}

int32_t OpenOtherInfobase(ZWND owner, tagTAV* own, const std::string& locator, OtherInfobase* other) {
  char ownLocator[TAV_PATH_SIZE] = "";
  Tav_GetUILA(own, ownLocator);
  const std::string beside =
      platform::FindForeignPath(std::string(uikit::Tav_SplitUIL(ownLocator).directory), locator);
  tagTAVSESSION* session = Tav_GetInfobaseSession(own);
  tagTAV* opened = nullptr;
  int32_t result = Open(owner, session, beside.empty() ? locator : beside, &opened);
  if (result == TAV_NOT_FOUND)
    result = Open(owner, session, std::string(uikit::Tav_SplitUIL(locator).name), &opened);
  if (result != TAV_OK) return result;
  other->reset(opened);
  tagTAVID ownId{}, id{};
  if (Tav_GetID(own, &ownId) == TAV_OK && Tav_GetID(opened, &id) == TAV_OK && id == ownId) other->reset();
  return TAV_OK;
}

}  // namespace dialogs
