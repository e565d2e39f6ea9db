// The native data of a package. Each field is preceded by its size in bytes.
//
//   2 the number 2   name and source path, each followed by a zero   2 zero   2 kind (3: a file)
//   4 length, and the temporary path   4 length, and the content of the file
//   optionally, the temporary path, name and source path again: 4 number of UTF-16 units, and the text
#include "platform/ole/packaged_file.h"

#include "platform/code_page.h"
#include "platform/ole/binary_serialization.h"
#include "platform/ole/ole1_object_conversion.h"

namespace ole {
namespace {

constexpr uint16_t kStart = 2, kFileKind = 3;

std::string ReadZeroTerminated(common::ByteReader& reader) {
  std::string text;
  while (const uint8_t character = reader.ReadU8()) text += static_cast<char>(character);
  return text;
}

std::string ReadWideText(common::ByteReader& reader) {
  std::string text;
  for (const char32_t code :
       platform::Decode(ReadBytes(reader, size_t{2} * reader.ReadU32()), platform::kUtf16)) {
    if (code != 0) platform::AppendUtf8(code, &text);
  }
  return text;
}

void WriteWideText(common::ByteWriter& writer, std::u32string_view text) {
  constexpr char32_t kFirstOfTwoUnits = 0x10000, kHighSurrogate = 0xD800, kLowSurrogate = 0xDC00;
  std::u16string units;
  for (const char32_t code : text) {
    if (code >= kFirstOfTwoUnits)
      units += static_cast<char16_t>(kHighSurrogate + ((code - kFirstOfTwoUnits) >> 10));
    units += static_cast<char16_t>(code >= kFirstOfTwoUnits ? kLowSurrogate + (code & 0x3FF) : code);
  }
  writer.WriteU32(static_cast<uint32_t>(units.size()));
  for (const char16_t unit : units) writer.WriteU16(unit);
}

}  // namespace

std::optional<PackagedFile> ReadPackage(const StorageTree& object) {
  const std::optional<std::string_view> native = GetNativeData(object);
  if (!native || !platform::EqualNoCase(GetClassName(object), kPackageClass)) return std::nullopt;
  return ReadIfIntact([&]() -> std::optional<PackagedFile> {
    common::ByteReader reader = MakeReader(*native);
    if (reader.ReadU16() != kStart) return std::nullopt;
    PackagedFile package{platform::ToUtf8(ReadZeroTerminated(reader))};
    ReadZeroTerminated(reader);
    reader.Skip(2);
    if (reader.ReadU16() != kFileKind) return package;
    ReadSizedBytes(reader);
    package.file = ReadSizedBytes(reader);

    const std::string wideName = ReadIfIntact([&] {
      ReadWideText(reader);
      return ReadWideText(reader);
    });
    if (!wideName.empty()) package.name = wideName;
    return package;
  });
}

StorageTree MakePackage(std::string_view fileName, std::string_view fileContent) {
  const std::u32string wide = platform::Decode(fileName, platform::kUtf8);
  const std::string narrow = platform::Transliterate(wide) + '\0';
  common::ByteWriter writer;
  writer.WriteU16(kStart);
  writer.Append(narrow + narrow);
  writer.WriteU16(0);
  writer.WriteU16(kFileKind);
  WriteSizedBytes(writer, narrow);
  WriteSizedBytes(writer, fileContent);
  for (int i = 0; i < 3; ++i) WriteWideText(writer, wide);
  return WrapNativeData(kPackageClass, ToString(writer));
}

}  // namespace ole
