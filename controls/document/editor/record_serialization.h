// Writes records and links with the functions in manager/tav.h. All functions here throw if the manager
// rejects the data.
#pragma once

#include "controls/document/text/formatted_record_text.h"
#include "controls/document/text/token_sink.h"
#include "manager/tav.h"

namespace document {

using TokenSource = std::function<void(TokenSink& sink)>;

// Throws if the record contains an error message because its text could not be read. The message must not be
// edited, and must never overwrite the stored text.
void CheckReadable(const Record& record);

void WriteTxr(const TokenSource& source, tagTAVWRITE* target);
std::string GetStoredBytes(const TokenSource& source);
void SendStoredBytes(std::string_view bytes, TokenSink& sink);

// Returns whether both records have the same level and the same stored text, with all formats, notes and
// marks.
bool AreStoredAlike(const Record& a, const Record& b);

// These two functions throw if a record or a link can't be stored completely. Call them before storing
// anything, because the manager leaves out what it can't store, and stores the rest.
void CheckStorable(const Record& record);
LinkPtr MakeStorableLink(const tagTAVLINKA* link, uint32_t token);

// Writes the record and returns its ID. Closes `writer` even after a failure.
tagTAVID WriteAndClose(tagTAVRECORD* writer, const Record& record);

}  // namespace document
