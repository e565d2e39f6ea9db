// The types of the handles that clients use. The manager's classes derive from these types.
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
