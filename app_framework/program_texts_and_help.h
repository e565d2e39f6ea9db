// Gives access to the texts and the help of the program.
#pragma once

#include <QString>
#include <cstdint>
#include <initializer_list>

#include "common/message.h"

namespace app_framework {

// Returns a text from the program's resources. With `inserts`, the text is a format for
// `common::FormatPrintf`.
QString Text(uint32_t textId);
QString Text(uint32_t textId, std::initializer_list<common::Insert> inserts);

// Displays a help topic, or an error message if that is not possible. `topic` is the ID of the text that
// contains the query for this topic.
void ShowHelp(uint32_t topic);

}  // namespace app_framework
