// The state of a loaded language module: its name, its tables, and the chained module, which contains
// everything that is missing in this one.
#pragma once

#include <atomic>
#include <initializer_list>
#include <memory>
#include <mutex>
#include <string>

#include "common/message.h"
#include "language/language_rules.h"

namespace language {

constexpr uint32_t kNoChainedModule = 8214;  // ID of the error message about a missing chained module; only
                                             // some modules contain it

struct ModuleInfo {
  std::string name;  // identifies the module in infobases and in the settings
  uint32_t localeId = 0;
  uint32_t codePage = 0;
  std::string chainedModule;  // name of the module that provides everything that is missing in this one; may
                              // be empty
};

class LanguageModule {
 public:
  static LanguageModule& Get();

  // Start and stop the module. Each successful Start needs a Stop. Start returns an NL_ result code and,
  // after an error, a message.
  int32_t Start(std::string* errorText);
  void Stop();

  // Returns the module's language while the module is started. At other times, returns a language without any
  // letters.
  const LanguageRules& GetLanguageRules() const { return *language_.load(std::memory_order_acquire); }
  const ModuleInfo& GetInfo();  // the name is empty if the module has no INFO_TABLE

  // Loads the chained module, which is required by the tables and by the dictionary. For each successful
  // call, ReleaseChainedModule must be called once. Returns false if the module can't be loaded.
  bool AcquireChainedModule();
  void ReleaseChainedModule();

  // Returns the message with this number from this module or, if it is missing here, from the chained module.
  std::string GetText(uint32_t id, std::initializer_list<common::Insert> inserts = {});

  // Registers the module under its name, and as the module that merges texts in its locale. This applies to
  // all users or, if that isn't permitted, to the current user only. Returns false if neither is possible.
  bool Register();

 private:
  LanguageModule() = default;
  void* LoadChainedModule();
  common::Bytes FindResource(const char* name, uint32_t number = 0);

  const LanguageRules emptyLanguage_;
  std::mutex startMutex_;
  uint32_t startCount_ = 0;
  std::unique_ptr<const LanguageRules> loaded_;
  std::atomic<const LanguageRules*> language_ = &emptyLanguage_;

  std::mutex chainMutex_;
  uint32_t chainReferences_ = 0;
  void* chainedModule_ = nullptr;
};

}  // namespace language
