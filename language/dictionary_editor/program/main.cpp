// wordbook SCRIPT [MODULE]: edits and prints the word forms and synonyms of a language module's dictionary.
#include <sys/stat.h>

#include <cstdio>
#include <fstream>
#include <optional>
#include <sstream>

#include "common/exception.h"
#include "common/locale.h"
#include "common/message.h"
#include "language/dictionary_editor/dictionary_command_interpreter.h"
#include "language/dictionary_editor/strings.enu.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"

namespace {

// Returns a message as UTF-8. The insert must also be UTF-8.
std::string GetText(uint32_t id, const std::string& insert = "") {
  const common::Insert inserts[] = {insert};
  return common::FormatText(platform::ToUtf8(common::GetMessageText(id)), inserts);
}

struct Failure {
  int code;
  std::string text;
};

std::string Decode(const std::string& text) {
  std::string unsupportedLetter;
  const std::string script = dictionary_editor::DecodeScript(text, &unsupportedLetter);
  if (!unsupportedLetter.empty()) throw Failure{1, GetText(msg::kLetterNotInDictionary, unsupportedLetter)};
  return script;
}

std::string ReadScript(const std::string& argument) {
  if (!argument.starts_with('@')) return Decode(argument);
  std::ifstream file(argument.substr(1));
  std::ostringstream text;
  // Inserting an empty file would set the stream's error flag.
  if (file.peek() != EOF) text << file.rdbuf();
  if (!file || !text) throw Failure{1, GetText(msg::kCannotOpenScript)};
  return Decode(text.str());
}

// A language module that has been loaded, with its dictionary.
class Module {
 public:
  explicit Module(const std::string& name) : handle_(platform::LoadModule(name)) {
    if (!handle_) throw Failure{1, GetText(msg::kCannotOpenLanguageModule, name)};
    init_ = Find<NL_Init_Func>("NL_Init");
    initDictionary_ = Find<NL_InitDictionary_Func>("NL_InitDictionary");
    dictionary = {Find<NL_AddAssociation_Func>("NL_AddAssociation"),
                  Find<NL_RemoveAssociation_Func>("NL_RemoveAssociation"),
                  Find<NL_GetAssociations_Func>("NL_GetAssociations"),
                  Find<NL_StrToLower_Func>("NL_StrToLower"),
                  Find<NL_PostponeSaving_Func>("Dict_PostponeSaving"),
                  Find<NL_SaveAssociations_Func>("Dict_SaveAssociations")};
    if (!init_ || !initDictionary_ || !dictionary.add || !dictionary.remove || !dictionary.list ||
        !dictionary.toLower) {
      throw Failure{1, GetText(msg::kInvalidLanguageModule)};
    }
  }
  ~Module() {
    if (auto* stop = Find<NL_TerminateDictionary_Func>("NL_TerminateDictionary"); stop && hasDictionary_)
      stop();
    if (auto* stop = Find<NL_Terminate_Func>("NL_Terminate"); stop && isStarted_) stop();
    platform::FreeModule(handle_);
  }

  void Start() {
    char error[512] = "";
    if (init_(error, sizeof error, 0)) throw Failure{1, platform::ToUtf8(error)};
    isStarted_ = true;
    if (initDictionary_("", error, sizeof error)) throw Failure{1, platform::ToUtf8(error)};
    hasDictionary_ = true;
  }

  dictionary_editor::Dictionary dictionary{};

 private:
  template <typename Function>
  Function* Find(const char* name) {
    return reinterpret_cast<Function*>(platform::FindModuleProcedure(handle_, name));
  }

  void* handle_;
  NL_Init_Func* init_ = nullptr;
  NL_InitDictionary_Func* initDictionary_ = nullptr;
  bool isStarted_ = false;
  bool hasDictionary_ = false;
};

// Returns the name of the module for the user's language or, if there is none, for the nearest language that
// has a module. New infobases use the same module by default.
std::string GetDefaultModuleName() {
  std::string name;
  for (std::optional<uint32_t> locale = common::GetSystemLocale(); locale;
       locale = common::FindFallbackLocale(*locale, true)) {
    name = common::GetLocaleFileName("TAV%s4.DLL", *locale);
    void* const module = platform::LoadModule(name);
    platform::FreeModule(module);
    if (module) break;
  }
  return name;
}

void Run(const std::string& argument, const std::string& moduleName) {
  const std::string script = ReadScript(argument);
  Module module(moduleName);
  module.Start();
  std::string output;
  const dictionary_editor::Result result = dictionary_editor::RunScript(script, module.dictionary, output);
  fputs(platform::ToUtf8(output).c_str(), stdout);
  if (result.code) throw Failure{result.code, platform::ToUtf8(result.errorText)};
}

}  // namespace

int main(int count, char** arguments) {
  // The user's umask may be stricter, but all users must be able to read the dictionary.
  umask(S_IWGRP | S_IWOTH);
  try {
    common::SetMessageLocale(common::GetSystemLocale());
    puts(GetText(msg::kWordbookBanner).c_str());
    const std::string argument = count < 2 ? "--help" : arguments[1];
    if (argument == "--version") return puts("Version " PRODUCT_VERSION), 0;
    if (argument == "--help") {
      printf("\n%s\n", GetText(msg::kWordbookUsage).c_str());
      return count < 2;
    }
    Run(argument, count > 2 ? arguments[2] : GetDefaultModuleName());
  } catch (const Failure& failure) {
    puts(GetText(msg::kWordbookError, failure.text).c_str());
    return failure.code;
  } catch (const common::CException& error) {  // no language module is installed
    puts(error.what());
    return 1;
  }
  return 0;
}
