// The state of one loaded language module: who it is, what it knows, and the module that has what it lacks.
#pragma once

#include <atomic>
#include <initializer_list>
#include <memory>
#include <mutex>
#include <string>

#include "common/message.h"
#include "language/language.h"

namespace language {

constexpr uint32_t kNoChainedModule = 8214;  // a numbered text that only some modules have

struct ModuleInfo {
  std::string name;  // by which infobases and the settings store know the module
  uint32_t localeId = 0;
  uint32_t codePage = 0;
  std::string chainedModule;  // the name of the one that has what this one lacks; may be empty
};

class Module {
 public:
  static Module& Get();

  // Counted. Start gives an NL_ result code and, when it fails, the text.
  int32_t Start(std::string* errorText);
  void Stop();

  // The tables, between Start and Stop; otherwise those of a language without letters.
  const Language& GetLanguage() const { return *language_.load(std::memory_order_acquire); }
  const ModuleInfo& GetInfo();  // with an empty name when the module has none

  // Counted: the tables hold the chained module, and the dictionary holds it too. False when it can't be had.
  bool AcquireChainedModule();
  void ReleaseChainedModule();

  // A numbered text of this module or the chained one.
  std::string GetText(uint32_t id, std::initializer_list<common::Insert> inserts = {});

  // Makes the module known under its name, and as the one that merges texts of its locale. For all users, or
  // for this one when that is not allowed. False when neither is.
  bool Register();

 private:
  Module() = default;
  void* LoadChainedModule();
  common::Bytes FindResource(const char* name, uint32_t number = 0);

  const Language emptyLanguage_;
  std::mutex startMutex_;
  uint32_t startCount_ = 0;
  std::unique_ptr<const Language> loaded_;
  std::atomic<const Language*> language_ = &emptyLanguage_;

  std::mutex chainMutex_;
  uint32_t chainReferences_ = 0;
  void* chainedModule_ = nullptr;
};

}  // namespace language
