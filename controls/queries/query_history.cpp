/*
 * Allocates and frees query histories; callers get null if memory runs out.
 */
#include "controls/queries/query_history.h"

#include <new>

#include "controls/queries.h"

tagQUERYHISTORY* QueryHistory_Create() {
  return new (std::nothrow) tagQUERYHISTORY;
}

void QueryHistory_Destroy(tagQUERYHISTORY* history) {
  delete history;
}
