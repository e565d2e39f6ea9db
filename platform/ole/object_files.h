// Embedded objects as filters hand them on: in files. Each function answers 0, or -1 when a file cannot be
// read, understood or written. No object is ever run.
#pragma once

#include "platform/ole/presentation.h"

namespace ole {

// Between an OLE 1 stream and a compound file; the picture goes along. A link has no storage, and fails.
int32_t FltOleStreamToStorage(const std::string& streamPath, const std::string& storagePath);
int32_t FltOleStorageToStream(const std::string& storagePath, const std::string& streamPath);

// Sees to it that the object has a picture: its own, else that of "\3META", else `otherwise`, which may be
// null. Fails when there is none; the file then stays as it was.
int32_t FltOleCacheMetafile(const std::string& storagePath, const Presentation* defaultPicture);

struct MetafileHeader {
  int32_t mappingMode;
  int32_t width;  // hundredths of a millimetre
  int32_t height;
};
// Writes the object's picture, when that is a WMF, without a placeable header.
int32_t FltOleGetMetafile(const std::string& storagePath, const std::string& metafilePath,
                          MetafileHeader* header);

}  // namespace ole
