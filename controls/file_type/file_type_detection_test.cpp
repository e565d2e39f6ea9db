/*
 * Checks the verdict of DetectFileType with pairs of a name and the beginning of a file. The
 * descriptions aren't compared, as they depend on the desktop's language.
 */
#include "controls/file_type/file_type_detection.h"

#include <gtest/gtest.h>

namespace controls {
namespace {

using namespace std::string_literals;

TEST(FileType, DetectsProgramsByNameAndContent) {
  // The first five are recognised by name alone, the others by content. The Debian package has no
  // rule of its own in HasExecutableContent, so it depends on the MIME database. In the ZIP file,
  // 4 + 26 bytes put the entry's name at offset 30.
  const std::pair<const char*, std::string> kExecutable[] = {
      {"a.desktop", "x"},
      {"a.JAR", "x"},
      {"a.exe. ", "x"},
      {"a.deb", "x"},
      {"a.py", "x"},
      {"a.txt", "#!/bin/sh\n"},
      {"a.pdf", "\177ELF\2\1\1"},
      {"a.doc", "MZ\x90\0"s},
      {"a", "\n[Desktop Entry]\n"},
      {"a.txt", "!<arch>\ndebian-binary   "},
      {"a.zip", "PK\3\4" + std::string(26, '\0') + "META-INF/MANIFEST.MF"}};
  for (const auto& [name, bytes] : kExecutable)
    EXPECT_TRUE(DetectFileType(name, bytes).mayBeExecutable) << name << bytes;
  // These come close to a rule without meeting it, such as a ZIP signature without a manifest.
  const std::pair<const char*, const char*> kHarmless[] = {{"a.txt", "Dear Sir"},
                                                           {"exe", ""},
                                                           {"a.sh.pdf", "%PDF-1.4"},
                                                           {"a.docx", "PK\3\4"},
                                                           {"a.html", "<html>"}};
  for (const auto& [name, bytes] : kHarmless)
    EXPECT_FALSE(DetectFileType(name, bytes).mayBeExecutable) << name;
}

}  // namespace
}  // namespace controls
