#include "engine/model/storage_callback_registration.h"

#include <mutex>

#include "engine/model/infobase.h"
#include "engine/model/infobase_language.h"
#include "engine/storage/database_items/item_transaction_callbacks.h"
#include "engine/storage/infobase_file/language_module_loader_callback.h"

namespace engine {

namespace {

std::shared_ptr<storage::LanguageInfo> BindLanguage(std::string& identifier, std::string& module,
                                                    uint32_t& locale) {
  auto language = std::make_shared<InfobaseLanguage>(identifier, module);
  if (identifier.empty()) {
    // This is the default module. Bind it again, and specify its name this time. Otherwise, its dictionary
    // isn't initialized.
    auto named = std::make_shared<InfobaseLanguage>(language->GetModule().GetName(), module);
    if (named->GetModule().GetName() == language->GetModule().GetName()) language = std::move(named);
  }
  identifier = language->GetModule().GetName();
  module = language->GetModule().GetFile();
  locale = language->GetModule().GetLocale();
  return language;
}

}  // namespace

void RegisterStorageHooks() {
  static std::once_flag once;
  std::call_once(once, [] {
    storage::SetLanguageBinder(BindLanguage);
    storage::SetTextContainerGetter(
        [](CInfobase& infobase) { return storage::NextId(infobase.GetTextField()); });
  });
}

}  // namespace engine
