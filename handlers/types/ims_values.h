// Numbers, structures and lines of a stream, in the form that the stream is set to.
#pragma once

#include "handlers/types/ims_stream.h"

namespace handlers {

void imsSetDataFormat(ImsStream* stream, uint16_t byteOrder, uint16_t realFormat);
void imsGetDataFormat(const ImsStream* stream, uint16_t* byteOrder, uint16_t* realFormat);

// Each answers `count`, or else 0 at the end of the data and -1 for a failure.
int64_t imsReadChar(ImsStream* stream, uint8_t* values, size_t count);
int64_t imsReadShort(ImsStream* stream, uint16_t* values, size_t count);
int64_t imsReadLong(ImsStream* stream, uint32_t* values, size_t count);
int64_t imsReadFloat(ImsStream* stream, float* values, size_t count);
int64_t imsReadDouble(ImsStream* stream, double* values, size_t count);
// The same for structures, which lie packed in the stream and aligned in memory. The descriptor has the
// letters C, S, L, F and D for the five types above, each after an optional count; {a structure}; [members
// that are not read]; and (a|union|), which is not read either. Any other sign makes the answer 0.
int64_t imsReadStruct(ImsStream* stream, std::string_view descriptor, void* records, size_t count);
// The alignment of the group that begins here, or else of all that follows.
size_t GetPadWidth(std::string_view descriptor);
// For a descriptor that begins with "(": where its ")" is.
size_t GetUnionSize(std::string_view descriptor, size_t* size);

// The length without the line's end; -1 when the data ends first. A zero follows when there is room.
int64_t imsReadLine(ImsStream* stream, char* buffer, size_t size);
enum ImsLineFormat : int32_t { kImsNoLines = -1, kImsReturnAndFeed, kImsReturn, kImsFeed };
// Of the next line. Afterwards the stream is at its start.
ImsLineFormat imsGetLineFormat(ImsStream* stream);
void imsSetLineFormat(ImsStream* stream, ImsLineFormat format);

// The low `width` bytes of the value.
size_t imsNativeToLE(void* destination, uint64_t value, size_t width);
void imsNativeToBE(void* destination, uint64_t value, size_t width);

}  // namespace handlers
