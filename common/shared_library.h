// A library loaded by name whose missing parts are errors.
#pragma once

#include <string>

namespace common {

class CSharedLibrary {
 public:
  CSharedLibrary() = default;
  // Loads the library beside the one that holds the address `beside` (null: the caller's own), then by the
  // system's search when asked. Throws `kCannotLoadLibrary` when there is none.
  explicit CSharedLibrary(const std::string& name, const void* nearAddress = nullptr,
                          bool searchSystem = true);
  ~CSharedLibrary();
  CSharedLibrary(CSharedLibrary&& other) noexcept;
  CSharedLibrary& operator=(CSharedLibrary&& other) noexcept;

  bool IsLoaded() const { return module_ != nullptr; }
  const std::string& GetPath() const { return path_; }

  // Null, or `kMissingProcedure`, when the library doesn't export the procedure.
  template <typename Procedure>
  Procedure* TryFindProcedure(const char* name) const {
    return reinterpret_cast<Procedure*>(Find(name));
  }
  template <typename Procedure>
  Procedure* FindProcedure(const char* name) const {
    return reinterpret_cast<Procedure*>(FindOrThrow(name));
  }

 private:
  void* Find(const char* name) const;
  void* FindOrThrow(const char* name) const;

  void* module_ = nullptr;
  std::string path_;
};

}  // namespace common
