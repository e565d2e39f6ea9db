// A small infobase for tests that open, damage and read the file.
#pragma once

#include <gmock/gmock.h>

#include <array>
#include <fstream>
#include <string>

#include "common/exception.h"
#include "engine/storage/infobase_file/page_file.h"
#include "platform/test_folder.h"

namespace storage {

constexpr char kInfobaseName[] = "Law.tav";
using Page = std::array<uint8_t, kPageSize>;

// Byte 0 keeps `fill`, and clearing byte 1 makes the little-endian 16-bit number at the start of
// the page equal to it: 5 gives 5, not 0x0505 = 1285. The stamp is set last, because `fill` would
// overwrite it.
inline Page MakePage(uint8_t fill, uint32_t stamp = 1) {
  Page page;
  page.fill(fill);
  page[1] = 0;
  page[2] = page[3] = 0;
  SetStamp(page.data(), stamp);
  return page;
}

// Passes only if `run` throws a CException with exactly this code and a text that contains `text`.
// Exceptions of other types leave this function.
template <typename F>
void ExpectError(int32_t code, const std::string& text, F&& run) {
  try {
    run();
    ADD_FAILURE() << "no error: " << text;
  } catch (const common::CException& error) {
    EXPECT_EQ(error.GetCode(), code);
    EXPECT_THAT(error.GetText(), testing::HasSubstr(text));
  }
}

inline PageFileOptions MakeOptions(TAV_OPENTYPE openType, PAGEFILE_TYPE type = kInfobaseFile) {
  PageFileOptions options;
  options.openType = openType;
  options.fileType = type;
  return options;
}

class PageFileTest : public platform::TestFolder {
 protected:
  // Creates a complete infobase. Its data pages have the numbers 2 to `pageCount` - 1, and each page is
  // filled with its own number.
  static void Create(uint32_t pageCount = 10, const ENCRYPTIONINFO* security = nullptr) {
    PageFile file;
    PageFileOptions options = MakeOptions(kOpenForCreating);
    options.title = "The law";
    options.security = security;
    file.Construct(kInfobaseName, options);
    file.SetSize(pageCount);
    FileData data = file.GetFileData();
    data.pageCount = pageCount;
    file.SetFileData(data);
    // The fill value is the low byte of the page number, so page 258 contains the same bytes as
    // page 2. The loop leaves out pages 0 and 1.
    for (uint32_t i = 2; i < pageCount; ++i) file.WritePage(i, MakePage(static_cast<uint8_t>(i)).data());
    file.SetDescOK();
  }
  static std::string ReadBytes(size_t offset, size_t count) {
    std::ifstream file(kInfobaseName, std::ios::binary);
    // The string starts with zeros and keeps its length, so bytes beyond the end of the file are
    // returned as zeros.
    std::string bytes(count, 0);
    file.seekg(static_cast<std::streamoff>(offset)).read(bytes.data(), static_cast<std::streamsize>(count));
    return bytes;
  }
  static void OverwriteBytes(size_t offset, const std::string& bytes) {
    // Opening with both `in` and `out` keeps the existing content. With `out` alone, the file
    // would be emptied first.
    std::fstream file(kInfobaseName, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(static_cast<std::streamoff>(offset))
        .write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  }
};

inline ENCRYPTIONINFO MakeEncryptionInfo(int32_t mode, const std::string& phrase) {
  ENCRYPTIONINFO security;
  security.mode = mode;
  security.passPhrase = phrase;
  return security;
}

inline void OpenWithPassPhrase(PageFile& file, const std::string& phrase) {
  // The options hold only a pointer to this object, so it must exist until `Construct` returns.
  const ENCRYPTIONINFO security = MakeEncryptionInfo(0, phrase);
  PageFileOptions options;
  options.openType = kOpenForEditing;
  options.security = &security;
  file.Construct(kInfobaseName, options);
}

}  // namespace storage
