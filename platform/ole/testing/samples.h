// For tests: creates OLE 1 streams and pictures.
#pragma once

#include <initializer_list>

#include "platform/ole/binary_serialization.h"

namespace ole::test {

inline std::string PackInt32(std::initializer_list<int32_t> words) {
  common::ByteWriter writer;
  for (const int32_t word : words) writer.WriteU32(static_cast<uint32_t>(word));
  return ToString(writer);
}

inline std::string PackInt16(std::initializer_list<int32_t> words) {
  common::ByteWriter writer;
  for (const int32_t word : words) writer.WriteU16(static_cast<uint16_t>(word));
  return ToString(writer);
}

inline std::string PrependSize(const std::string& bytes) {
  return PackInt32({static_cast<int32_t>(bytes.size())}) + bytes;
}

inline std::string Text(const std::string& text) {
  return PrependSize(text + '\0');
}

// A WMF whose left half is black.
inline std::string HalfBlackMetafile() {
  return PackInt16({1, 9, 0x300, 35, 0, 1, 7, 0, 0}) +  // header
         PackInt16({5, 0, 0x20C, 100, 200}) +           // window extent
         PackInt16({7, 0, 0x2FC, 0, 0, 0, 0}) +         // create a brush
         PackInt16({4, 0, 0x12D, 0}) +                  // select the brush
         PackInt16({7, 0, 0x41B, 100, 100, 0, 0}) +     // draw a rectangle
         PackInt16({3, 0, 0});
}

// A packed bitmap with a single red pixel.
inline std::string RedBitmap() {
  return PackInt32({40, 1, 1, 24 << 16 | 1, 0, 4, 0, 0, 0, 0, 0xFF0000});
}

// These functions return the end of an OLE 1 stream, with or without a picture. Both pictures measure two
// inches by one inch.
inline std::string NoPicture() {
  return PackInt32({0x501, 0});
}
inline std::string MetafilePicture() {
  return PackInt32({0x501, 5}) + Text("METAFILEPICT") + PackInt32({5080, -2540}) +
         PrependSize(PackInt16({8, 5080, 2540, 0}) + HalfBlackMetafile());
}
inline std::string BitmapPicture() {
  return PackInt32({0x501, 5}) + Text("DIB") + PackInt32({5080, -2540}) + PrependSize(RedBitmap());
}

// The beginning of an OLE 1 stream.
inline std::string BeginEmbeddedObject(const std::string& className, const std::string& nativeData) {
  return PackInt32({0x501, 2}) + Text(className) + PackInt32({0, 0}) + PrependSize(nativeData);
}
inline std::string BeginLinkedObject(const std::string& className, const std::string& source) {
  return PackInt32({0x501, 1}) + Text(className) + Text(source) + PackInt32({0, 0, 0, 1});
}

// Returns the native data of a package, without the names in UTF-16.
inline std::string MakePackageData(const std::string& name, const std::string& file, int32_t kind = 3) {
  return PackInt16({2}) + name + '\0' + "C:\\source" + '\0' + PackInt16({0, kind}) + Text("C:\\temp") +
         PrependSize(file);
}

}  // namespace ole::test
