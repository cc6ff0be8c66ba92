// A small form of the demo's report, whose changed copies are refused or print without harm.
#pragma once
#include <cstdint>
#include <span>

#include "support/folder.h"

namespace vr {

class ChangedOrders {
 public:
  enum class Outcome { Refused, NotPrinted, Printed };

  ChangedOrders();  // Throws if the report cannot be made.

  // Opens a copy and prints it to a PDF. Each change is 2 bytes where and 1 byte what. It applies to the
  // records of the contents without their masks, so the byte is the one that the readers see.
  Outcome print(std::span<const uint8_t> changes);
  size_t recordsSize() const { return records_.size(); }

 private:
  TestFolder folder_{"/dev/shm"};  // Storages wait for the disk whenever they commit.
  std::string file_, records_;
};

}  // namespace vr
