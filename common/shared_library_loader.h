// A library that is loaded at run time. If the library or one of its functions is missing, an exception is
// thrown.
#pragma once

#include <string>

namespace common {

class CSharedLibrary {
 public:
  CSharedLibrary() = default;
  // Loads a library. Searches the folder of the program or library that contains the address `nearAddress`
  // (null: the calling code). If the file isn't there and `searchSystem` is true, also searches the system's
  // library folders. Throws `kCannotLoadLibrary` if the library isn't found.
  explicit CSharedLibrary(const std::string& name, const void* nearAddress = nullptr,
                          bool searchSystem = true);
  ~CSharedLibrary();
  CSharedLibrary(CSharedLibrary&& other) noexcept;
  CSharedLibrary& operator=(CSharedLibrary&& other) noexcept;

  bool IsLoaded() const { return module_ != nullptr; }
  const std::string& GetPath() const { return path_; }

  // Returns the address of an exported function. If the library doesn't export this function,
  // `TryFindProcedure` returns null, and `FindProcedure` throws `kMissingProcedure`.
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
