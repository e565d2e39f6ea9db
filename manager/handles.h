// What the client's handles point to. Each class of the manager derives from its handle.
#pragma once

#include "manager/tav.h"

struct tagTAVSESSION {};
struct tagTAV {};
struct tagTAVITERATOR {};
struct tagTAVOBJECT {};
struct tagTAVBINDER {};
struct tagTAVPAGE {};
struct tagTAVRECORD {};
struct tagTAVTXR {};
struct tagTAVEVENT {};
struct tagTAVPAGEEVENT {};
