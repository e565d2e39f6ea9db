// Record text: tokens to stored bytes and back, and a walk over the stored bytes.
#pragma once

#include "common/sif_iterator.h"
#include "common/sif_reader.h"
#include "common/sif_writer.h"
