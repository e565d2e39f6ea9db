// Resource modules: libraries with the texts, dialogs and menus of a program or library in one language. A
// pattern such as "Bqr%s%s" describes their file names; the placeholders stand for the code of the language
// (common/locale.h) and for "4".
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace uikit {

// settings key whose default value is the locale that the user has chosen
constexpr std::string_view kDefaultLocaleKey = "Software\\Brixa\\4\\DefaultLocale";

// A loaded resource module. It is never unloaded, so its texts and tables stay valid until the process exits.
// Any thread can use it.
class ResourceModule {
 public:
  ResourceModule(void* handle, const ResourceModule* english);

  void* GetHandle() const {
    return handle_;
  }  // module handle for the functions in platform/dynamic_library_loading.h
  // Returns the English module with the same name pattern, which supplies missing texts. Returns null if this
  // is the English module or if there is none.
  const ResourceModule* GetEnglishModule() const { return english_; }

  // Returns the text with this number, or the English text if this module has none. Returns null if both are
  // missing or empty.
  const char* FindString(uint32_t id) const;
  // Like `FindString`, but returns "Insufficient system resources." instead of null.
  const char* GetString(uint32_t id) const;
  // Returns a named table, or the English one if this module has none. Returns an empty string if both are
  // missing.
  std::string_view Table(const char* name) const;

 private:
  std::string_view Find(const char* name, uint32_t id) const;

  void* handle_;
  const ResourceModule* english_;
  const uint8_t* (*find_)(const char* name, uint32_t number, size_t* size);
};

// Loads the resource module for exactly this locale. Searches the folder of the program or library that
// contains the address `moduleAddress` (null: the calling code), and then the system's library folders.
// Returns null if there is no such module. `file` receives the path that was tried first.
const ResourceModule* LoadLocaleDLL(const void* moduleAddress, uint32_t locale, std::string_view pattern,
                                    std::string* file = nullptr);

// Loads a resource module for the best available locale. `*locale` receives this locale, except in step 3.
// Tries the following locales in this order:
//
//    1. `*locale`, unless it is 0
//    2. the locale in the user's settings under `key`, unless `key` is empty
//    3. the system's locale, the default locale for the same language, and US English. In all three cases,
//       `*locale` receives the system's locale
//    4. any other locale for which there is a module that matches `pattern`
//
// If there is no module at all, returns null and writes a message to `error`, which may be null.
const ResourceModule* Locale_LoadResourceDLL(const void* moduleAddress, std::string_view key,
                                             std::string_view pattern, uint32_t* locale, std::string* error);

// The resource module of this program or library, which must set this pointer after loading the module. Each
// library has its own copy of the variable.
extern const ResourceModule* g_hinstResource;

// Return texts from `g_hinstResource`, in the same way as ResourceModule::GetString and
// ResourceModule::FindString. These functions can also be called while `g_hinstResource` is still null.
const char* FastString(uint32_t id);
const char* FindString(uint32_t id);

}  // namespace uikit
