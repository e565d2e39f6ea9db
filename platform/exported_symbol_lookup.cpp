// Finds the names that a library exports. The library's file begins with a header, which contains the
// position of the section table. One section is the table of dynamic symbols. It refers to another section
// that contains their names.
#include <elf.h>

#include <cstring>
#include <vector>

#include "platform/dynamic_library_loading.h"
#include "platform/file.h"

namespace platform {
namespace {

// Reads an array of records. Returns an empty vector if the file doesn't contain all of them.
template <typename Record>
std::vector<Record> ReadRecords(CFile& file, uint64_t offset, uint64_t count) {
  const uint64_t size = file.GetSize();
  if (offset > size || count > (size - offset) / sizeof(Record)) return {};
  std::vector<Record> records(count);
  if (count && file.ReadAt(offset, records.data(), count * sizeof(Record)) != count * sizeof(Record))
    return {};
  return records;
}

}  // namespace

bool FileExports(const std::string& path, const std::string& name) {
  CFile file;
  if (file.TryOpen(kOpenShared, path) != 0) return false;
  const auto header = ReadRecords<Elf64_Ehdr>(file, 0, 1);
  if (header.empty() || memcmp(header[0].e_ident, ELFMAG, SELFMAG) != 0 ||
      header[0].e_ident[EI_CLASS] != ELFCLASS64)
    return false;

  const auto sections = ReadRecords<Elf64_Shdr>(file, header[0].e_shoff, header[0].e_shnum);
  const std::string_view wanted(name.c_str(), name.size() + 1);
  for (const Elf64_Shdr& section : sections) {
    if (section.sh_type != SHT_DYNSYM || section.sh_link >= sections.size()) continue;
    const auto bytes =
        ReadRecords<char>(file, sections[section.sh_link].sh_offset, sections[section.sh_link].sh_size);
    const std::string_view names(bytes.data(), bytes.size());
    for (const Elf64_Sym& symbol :
         ReadRecords<Elf64_Sym>(file, section.sh_offset, section.sh_size / sizeof(Elf64_Sym))) {
      if (symbol.st_shndx != SHN_UNDEF && symbol.st_name < names.size() &&
          names.substr(symbol.st_name).starts_with(wanted))
        return true;
    }
    break;
  }
  return false;
}

}  // namespace platform
