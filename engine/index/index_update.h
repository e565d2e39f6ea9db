// Brings the index of an infobase up to date with its records.
#pragma once

#include "engine/model/services.h"

namespace engine {

// The service that the model asks. It is registered as soon as this is part of the program.
//
// An update takes the terms of old texts out of the index, puts those of waiting records in, and leaves the
// result in the working transaction. An error or a cancel leaves everything as it was.
IndexService& GetIndexService();

}  // namespace engine
