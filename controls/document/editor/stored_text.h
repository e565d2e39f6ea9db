// Records and links on their way to the manager's writers. All of these throw what a writer refuses.
#pragma once

#include "controls/document/text/record.h"
#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

using TokenSource = std::function<void(TokenSink& sink)>;

// The words of an error must not be edited, or saved in the place of the text.
void CheckReadable(const Record& record);

void WriteTxr(const TokenSource& source, tagTAVWRITE* target);
std::string GetStoredBytes(const TokenSource& source);
void SendStoredBytes(std::string_view bytes, TokenSink& sink);

// A record's writer leaves out a token that it refuses and stores the rest. So whatever is to be stored goes
// to a writer that keeps nothing first.
void CheckStorable(const Record& record);
LinkPtr MakeStorableLink(const tagTAVLINKA* link, uint32_t token);

// Closes the writer in every case, and returns the record's ID.
tagTAVID WriteAndClose(tagTAVRECORD* writer, const Record& record);

}  // namespace document
