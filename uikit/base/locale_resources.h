// The module that holds a program's or library's texts, dialogs and menus in the user's language. Its name is
// a pattern such as "Bqr%s%s" filled with the locale's code and "4". The codes are those of common/locale.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace uikit {

// Where the user's choice of a locale is kept, as the default value.
constexpr std::string_view kDefaultLocaleKey = "Software\\Brixa\\4\\DefaultLocale";

// A loaded module. It stays, with all that it gives, as long as the process; any thread may ask it.
class ResourceModule {
 public:
  ResourceModule(void* handle, const ResourceModule* english);

  void* Handle() const { return handle_; }  // that of platform/module.h
  // The English module of the same pattern; null when this is it, or when there is none.
  const ResourceModule* English() const { return english_; }

  // A numbered text, else the English one. Null when both are missing or empty.
  const char* FindString(uint32_t id) const;
  // The same with "Insufficient system resources." in place of null.
  const char* String(uint32_t id) const;
  // A named table, else the English one, else empty.
  std::string_view Table(const char* name) const;

 private:
  std::string_view Find(const char* name, uint32_t id) const;

  void* handle_;
  const ResourceModule* english_;
  const uint8_t* (*find_)(const char* name, uint32_t number, size_t* size);
};

// The module of exactly this locale, beside the library or program that holds the address `beside` (null: the
// caller's own), else on the system's path. Null when there is none. `file` gets the name tried first.
const ResourceModule* LoadLocaleDLL(const void* moduleAddress, uint32_t locale, std::string_view pattern,
                                    std::string* file = nullptr);

// The first module that can be had of: `*locale` unless that is 0; the locale in the user's `key` unless that
// is empty; the system's locale; its language's default; US English; any module of the pattern. `*locale`
// becomes the locale in use, which stays the system's when its language's default or English stands in for
// it. Without any module the answer is null, and `error` (which may be null) says so.
const ResourceModule* Locale_LoadResourceDLL(const void* moduleAddress, std::string_view key,
                                             std::string_view pattern, uint32_t* locale, std::string* error);

// The module of this program or library, which sets it after loading. Each library has its own.
extern const ResourceModule* g_hinstResource;

// Its texts, as `String` and `FindString` give them; also before there is a module.
const char* FastString(uint32_t id);
const char* FindString(uint32_t id);

}  // namespace uikit
