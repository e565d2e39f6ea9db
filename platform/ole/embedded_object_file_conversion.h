// Converts embedded objects that import and export filters store in files. Each function returns 0, or -1 if
// a file can't be read, understood or written. No object is ever executed.
#pragma once

#include "platform/ole/object_picture.h"

namespace ole {

// These functions convert an object, including its picture, between an OLE 1 stream and a compound file.
// Links have no storage, so converting them fails.
int32_t FltOleStreamToStorage(const std::string& streamPath, const std::string& storagePath);
int32_t FltOleStorageToStream(const std::string& storagePath, const std::string& streamPath);

// Makes sure that the object contains a picture. If it has none, adds the one in its stream "\3META", or else
// `defaultPicture`, which may be null. If there is no picture at all, fails and leaves the file unchanged.
int32_t FltOleCacheMetafile(const std::string& storagePath, const ObjectPicture* defaultPicture);

struct MetafileHeader {
  int32_t mappingMode;
  int32_t width;  // hundredths of a millimeter
  int32_t height;
};
// Writes the object's picture to a WMF file without a placeable header. Fails if the picture has another
// format.
int32_t FltOleGetMetafile(const std::string& storagePath, const std::string& metafilePath,
                          MetafileHeader* header);

}  // namespace ole
