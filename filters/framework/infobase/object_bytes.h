// The bytes of objects, to and from memory, files and other objects.
#pragma once

#include <string>
#include <string_view>

#include "filters/framework/infobase/host.h"

namespace framework::infobase {

// ---- These give the manager's result, and log nothing.

// At most `most` bytes from the start.
int32_t ReadObject(tagTAV* infobase, const tagTAVID& id, std::string* bytes, size_t maxSize = SIZE_MAX);
int32_t ReplaceObject(tagTAV* infobase, const tagTAVID& id, std::string_view bytes);
// Whether it has the bytes of the file but for the first `skipped` ones.
bool HasFileContent(tagTAV* infobase, const tagTAVID& id, const char* path, size_t skippedBytes = 0);
int32_t CreateEmptyObject(tagTAV* infobase, const char* className, const char* name, tagTAVID* id);
// The target keeps its ID and name, and gets the bytes and properties of the source.
int32_t CopyObject(tagTAV* infobase, const tagTAVID& source, const tagTAVID& target);

// ---- These log why they failed, and give 0 or an error of the framework.

int32_t ReadFileHead(const Host& host, const char* path, size_t maxSize, std::string* bytes);
// Makes a new object of the file but for its first `skipped` bytes, whole or not at all.
int32_t FileToObject(const Host& host, tagTAV* infobase, const char* path, size_t skippedBytes,
                     const char* className, const char* name, tagTAVID* id);
// A file that could not be completed is deleted.
int32_t ObjectToFile(const Host& host, tagTAV* infobase, const tagTAVID& id, const char* path);

}  // namespace framework::infobase
