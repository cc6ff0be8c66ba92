// Dialogs show lengths in this unit, for as long as the object lives.
#pragma once
#include "report/formats/default_formats.h"

namespace vr {

class MeasuredIn {
 public:
  explicit MeasuredIn(MeasurementSystem unit) { now_ = unit; }
  MeasuredIn(const MeasuredIn&) = delete;
  ~MeasuredIn() { now_ = before_; }

 private:
  MeasurementSystem& now_ = RDDefaultFieldFormats::GetInstance().measurementSystem;
  const MeasurementSystem before_ = now_;
};

}  // namespace vr
