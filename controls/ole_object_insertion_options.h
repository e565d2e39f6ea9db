// Describes the embedded object that a host wants to insert.
#pragma once

#include <cstdint>

enum : uint32_t {
  OLEREQUEST_NEW = 0x2,  // a new object, which another program creates
  OLEREQUEST_FROM_FILE = 0x4,
  OLEREQUEST_LINK = 0x8,  // a link to the file instead of a copy
  OLEREQUEST_AS_ICON = 0x10,
};

struct tagOLEREQUEST {
  uint32_t size;
  uint32_t flags;
  const char* path;
};
