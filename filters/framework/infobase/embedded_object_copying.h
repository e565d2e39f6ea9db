// Copies the bytes of an infobase's objects from and to memory, files and other objects.
#pragma once

#include <string>
#include <string_view>

#include "filters/framework/infobase/filter_error_logger.h"

namespace framework::infobase {

// ---- The following functions return the manager's result and log nothing.

// Reads at most `maxSize` bytes from the start of the object.
int32_t ReadObject(tagTAV* infobase, const tagTAVID& id, std::string* bytes, size_t maxSize = SIZE_MAX);
int32_t ReplaceObject(tagTAV* infobase, const tagTAVID& id, std::string_view bytes);
// Reports whether the object contains the same bytes as the file, not counting the first `skippedBytes` bytes
// of the file.
bool HasFileContent(tagTAV* infobase, const tagTAVID& id, const char* path, size_t skippedBytes = 0);
int32_t CreateEmptyObject(tagTAV* infobase, const char* className, const char* name, tagTAVID* id);
// Replaces the bytes and properties of `target` with those of `source`. The target keeps its ID and name.
int32_t CopyObject(tagTAV* infobase, const tagTAVID& source, const tagTAVID& target);

// ---- The following functions return 0 or a TFERR. If they fail, they log the reason.

int32_t ReadFileHead(const FilterErrorLogger& host, const char* path, size_t maxSize, std::string* bytes);
// Creates an object from the bytes of a file, but skips the first `skippedBytes`. If an error occurs, the
// incomplete object is deleted. If another user has just added an object with this name, logs nothing and
// returns TAV_EXISTS, or TAV_IN_USE if that user hasn't saved yet.
int32_t FileToObject(const FilterErrorLogger& host, tagTAV* infobase, const char* path, size_t skippedBytes,
                     const char* className, const char* name, tagTAVID* id);
// Writes the bytes of an object to a file. If an error occurs, the incomplete file is deleted.
int32_t ObjectToFile(const FilterErrorLogger& host, tagTAV* infobase, const tagTAVID& id, const char* path);

}  // namespace framework::infobase
