/* The ID of a record or of any other item in an infobase, such as a field or a style. If all four words are
   zero, it means "no item". */
#ifndef COMMON_TAVID_H
#define COMMON_TAVID_H

#include <stdint.h>

typedef struct tagTAVID {
  uint32_t serial;
  uint32_t second; /* 0 in all IDs that the engine creates */
  uint32_t replicaLow;
  uint32_t replicaHigh;
} tagTAVID;

#ifdef __cplusplus
using STAVID = tagTAVID;

constexpr bool operator==(const tagTAVID& a, const tagTAVID& b) {
  return a.serial == b.serial && a.second == b.second && a.replicaLow == b.replicaLow &&
         a.replicaHigh == b.replicaHigh;
}
#if __cplusplus >= 202002L
#include <compare>

constexpr std::strong_ordering operator<=>(const tagTAVID& a, const tagTAVID& b) {
  if (auto order = a.replicaHigh <=> b.replicaHigh; order != 0) return order;
  if (auto order = a.replicaLow <=> b.replicaLow; order != 0) return order;
  if (auto order = a.second <=> b.second; order != 0) return order;
  return a.serial <=> b.serial;
}
#else
constexpr bool operator!=(const tagTAVID& a, const tagTAVID& b) {
  return !(a == b);
}
#endif
constexpr bool IsNone(const tagTAVID& id) {
  return id == tagTAVID{};
}
#endif

#endif
