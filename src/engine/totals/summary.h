// The operations that turn the values of a field into one result. Numbers, also results, count hundredths.
#pragma once
#include <array>

#include "engine/totals/arena.h"
#include "platform/base/enum_size.h"
#include "report/fields/summary_kinds.h"

namespace vr {

class DSSummary;
class DSSummaryInfo;

// One summary of one group: what it has gathered so far, or its result.
struct SummarySlot {
  // The states up to Bytes can be results.
  enum State : uint8_t { Empty, Zero, Number, Count, Bytes, Mean, Live };
  State state = Empty;
  uint32_t summed = 0;  // how many values a mean has gathered; their sum is its number
  union {
    double number = 0;
    uint32_t count;
    DSSummary* live;
    const void* bytes;
  };

  static SummarySlot OfNumber(double number) {
    return {number == 0 ? Zero : Number, 0, {.number = number + 0.0}};  // + 0.0 makes 0 of -0
  }
  static SummarySlot OfCount(uint32_t count) { return {Count, 0, {.count = count}}; }
  static SummarySlot OfBytes(const void* bytes) { return {bytes ? Bytes : Empty, 0, {.bytes = bytes}}; }
  bool IsResult() const { return state < Mean; }
  // The bytes of a result, in the type of the summary field; null without one. Numbers and counts lie in the
  // slot.
  const void* data() const { return state == Empty ? nullptr : state == Bytes ? bytes : &number; }
};

// A summary lives in an arena. Its description and the arena must be the same in every call.
class DSSummary {
 public:
  // The value is never null. The second is null only where the operation has no second field.
  virtual void AddValue(const DSSummaryInfo&, const void* value, const void* second, DSTotallerArena&) = 0;
  virtual void Merge(const DSSummary& sameKind, const DSSummaryInfo&, DSTotallerArena&) = 0;
  // More values may be added afterwards. The result's bytes are the summary's own, and good until it changes.
  virtual SummarySlot GetResult(const DSSummaryInfo&) const = 0;
  virtual void Reset(DSTotallerArena&) = 0;
  // In place of a list of its own it reads that of a summary which gets the same values.
  virtual void ShareListOf(const DSSummary&) {}

 protected:
  ~DSSummary() = default;
};

// How a totaller computes an operation.
struct SummaryMethod {
  DSSummary* (*create)(DSTotallerArena&,
                       const DSSummaryInfo&);  // Null for summaries that live in their slot.
  bool sharesList = false;                     // Summaries over the same values can read one list of them.
};
extern const std::array<SummaryMethod, enumSize<VRSummaryType>()> kSummaryMethods;  // by VRSummaryType

}  // namespace vr
