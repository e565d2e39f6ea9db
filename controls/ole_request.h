// What a host asks for when it inserts an embedded object.
#pragma once

#include <cstdint>

enum : uint32_t {
  OLEREQUEST_NEW = 0x2,  // made by another program
  OLEREQUEST_FROM_FILE = 0x4,
  OLEREQUEST_LINK = 0x8,  // with the file, in place of a copy of it
  OLEREQUEST_AS_ICON = 0x10,
};

struct tagOLEREQUEST {
  uint32_t size;
  uint32_t flags;
  const char* path;
};
