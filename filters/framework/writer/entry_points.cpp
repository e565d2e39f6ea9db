#include "filters/kit/entry_points.h"

#include "filters/framework/writer/infobase_writer.h"

FLT_WRITER(Infobase, framework::infobase::InfobaseWriter)
