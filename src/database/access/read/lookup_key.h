// The key with which a table is looked up. Its parts are values of the parent, each converted to the field in
// which it is sought. It has the size that they need.
#pragma once
#include <vector>

#include "database/access/read/key_conversion.h"
#include "database/drivers/driver_dll.h"

namespace vr {

class DBLookupKey {
 public:
  // Appends a part that is taken from `value`, unless `isNull`; both stay where they are. Answers false when
  // values of the two shapes cannot be compared.
  bool AddPart(const std::byte* value, const DriverFlag& isNull, DBValueShape from, DBValueShape to);
  bool HasParts() const { return !parts_.empty(); }
  size_t Length() const { return key_.size() - 1; }

  // Takes the parts' current values. Answers false when no record can match. Also: DBBuildLookupKey.
  bool Build();
  LookupKey ForDriver(bool first) { return {key_.data(), nulls_.data(), uint16_t(parts_.size()), first}; }

 private:
  struct Part {
    const std::byte* from;
    const DriverFlag* fromIsNull;
    DBValueShape fromShape, toShape;
    DBKeyConverter convert;
    size_t offset;
  };
  std::vector<Part> parts_;
  std::vector<std::byte> key_ = {std::byte()};  // A zero follows the last part.
  std::vector<DriverFlag> nulls_ = {1};         // One flag for each part, and a spare one behind them.
};

}  // namespace vr
