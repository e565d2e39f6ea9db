// Reads numbers, structures and lines from a stream, in the data format that has been set for the stream.
#pragma once

#include "handlers/image_types/ims_stream.h"

namespace handlers {

void imsSetDataFormat(ImsStream* stream, uint16_t byteOrder, uint16_t realFormat);
void imsGetDataFormat(const ImsStream* stream, uint16_t* byteOrder, uint16_t* realFormat);

// These functions return `count`, 0 if the data ends too early, or -1 if an error occurs.
int64_t imsReadChar(ImsStream* stream, uint8_t* values, size_t count);
int64_t imsReadShort(ImsStream* stream, uint16_t* values, size_t count);
int64_t imsReadLong(ImsStream* stream, uint32_t* values, size_t count);
int64_t imsReadFloat(ImsStream* stream, float* values, size_t count);
int64_t imsReadDouble(ImsStream* stream, double* values, size_t count);
// Reads structures, which are packed in the stream and aligned in memory. Returns the same values as the
// functions above. The descriptor lists the members of a structure:
//
//   C, S, L, F, D   a value of the type that the first, second, third, fourth or fifth function above reads
//   2S              two values of the type S
//   {...}           a structure
//   (C|2S|)         a union, which takes up space in memory, but isn't read
//   [...]           members that take up space in memory, but aren't read
//
// If the descriptor contains any other character, the result is 0.
int64_t imsReadStruct(ImsStream* stream, std::string_view descriptor, void* records, size_t count);
// Returns the alignment of the structure or union at the beginning of the descriptor. If there is neither,
// returns the largest alignment of the members that follow.
size_t GetPadWidth(std::string_view descriptor);
// Calculates the size of a union in memory. The descriptor must begin with "(". Returns the position of the
// matching ")".
size_t GetUnionSize(std::string_view descriptor, size_t* size);

// Reads a line into `buffer`. Returns its length without the line break, or -1 if the data ends before a line
// break. If the line doesn't fit, returns `size`, and the next call returns the rest of the line. If there is
// space, a zero byte is added.
int64_t imsReadLine(ImsStream* stream, char* buffer, size_t size);
enum ImsLineFormat : int32_t { kImsNoLines = -1, kImsReturnAndFeed, kImsReturn, kImsFeed };
// Returns the type of the next line break, and then moves to the beginning of the stream.
ImsLineFormat imsGetLineFormat(ImsStream* stream);
void imsSetLineFormat(ImsStream* stream, ImsLineFormat format);

// These functions store the lowest `width` bytes of the value.
size_t imsNativeToLE(void* destination, uint64_t value, size_t width);
void imsNativeToBE(void* destination, uint64_t value, size_t width);

}  // namespace handlers
