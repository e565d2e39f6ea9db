// For tests: OLE 1 streams and pictures, put together word by word.
#pragma once

#include <initializer_list>

#include "platform/ole/fields.h"

namespace ole::test {

inline std::string Words(std::initializer_list<int32_t> words) {
  common::ByteWriter writer;
  for (const int32_t word : words) writer.U32(static_cast<uint32_t>(word));
  return ToString(writer);
}

inline std::string HalfWords(std::initializer_list<int32_t> words) {
  common::ByteWriter writer;
  for (const int32_t word : words) writer.U16(static_cast<uint16_t>(word));
  return ToString(writer);
}

inline std::string Counted(const std::string& bytes) {
  return Words({static_cast<int32_t>(bytes.size())}) + bytes;
}

inline std::string Text(const std::string& text) {
  return Counted(text + '\0');
}

// A WMF whose left half is black.
inline std::string HalfBlackMetafile() {
  return HalfWords({1, 9, 0x300, 35, 0, 1, 7, 0, 0}) +  // header
         HalfWords({5, 0, 0x20C, 100, 200}) +           // window
         HalfWords({7, 0, 0x2FC, 0, 0, 0, 0}) +         // brush
         HalfWords({4, 0, 0x12D, 0}) +                  // selected
         HalfWords({7, 0, 0x41B, 100, 100, 0, 0}) +     // rectangle
         HalfWords({3, 0, 0});
}

// A packed bitmap of one red pixel.
inline std::string RedBitmap() {
  return Words({40, 1, 1, 24 << 16 | 1, 0, 4, 0, 0, 0, 0, 0xFF0000});
}

// The ends of a stream. Both pictures are two inches by one.
inline std::string NoPicture() {
  return Words({0x501, 0});
}
inline std::string MetafilePicture() {
  return Words({0x501, 5}) + Text("METAFILEPICT") + Words({5080, -2540}) +
         Counted(HalfWords({8, 5080, 2540, 0}) + HalfBlackMetafile());
}
inline std::string BitmapPicture() {
  return Words({0x501, 5}) + Text("DIB") + Words({5080, -2540}) + Counted(RedBitmap());
}

// Their beginnings.
inline std::string Embedded(const std::string& className, const std::string& native) {
  return Words({0x501, 2}) + Text(className) + Words({0, 0}) + Counted(native);
}
inline std::string Linked(const std::string& className, const std::string& source) {
  return Words({0x501, 1}) + Text(className) + Text(source) + Words({0, 0, 0, 1});
}

// The native data of a package, without the names in UTF-16.
inline std::string PackageData(const std::string& name, const std::string& file, int32_t kind = 3) {
  return HalfWords({2}) + name + '\0' + "C:\\source" + '\0' + HalfWords({0, kind}) + Text("C:\\temp") +
         Counted(file);
}

}  // namespace ole::test
