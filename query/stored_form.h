// Queries as links and templates hold them: in no particular language.
#pragma once

#include "query/vocabulary.h"

namespace query {

// A faulty query is stored as well as a sound one.
std::string EncodeQuery(std::string_view typed, const Vocabulary& vocabulary);

// Any bytes give a text.
std::string DecodeQuery(std::string_view stored, const Vocabulary& vocabulary);
// The same for the form of version 3.1.
std::string DecodeOlderQuery(std::string_view stored);

}  // namespace query
