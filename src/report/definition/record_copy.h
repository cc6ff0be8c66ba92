// A record as it was, so that a page can come back to it after the reader has moved on.
#pragma once
#include <span>
#include <vector>

#include "framework/ref.h"

namespace vr {

class RecordCopy : public RefCounted {
 public:
  RecordCopy(std::span<const uint8_t> bytes, std::span<const uint32_t> valueStates)
      : bytes_(bytes.begin(), bytes.end()), states_(valueStates.begin(), valueStates.end()) {}
  std::span<const uint8_t> GetBytes() const { return bytes_; }
  std::span<const uint32_t> GetValueStates() const { return states_; }  // one for each field

 private:
  std::vector<uint8_t> bytes_;
  std::vector<uint32_t> states_;
};

}  // namespace vr
