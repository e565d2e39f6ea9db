// The types of the handles that clients use. Each class of the manager derives from its handle type.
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
