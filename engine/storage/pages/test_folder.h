#pragma once

#include "platform/test_folder.h"

namespace storage {
using platform::TestFolder;
}
