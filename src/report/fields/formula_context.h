#pragma once
#include <vector>

namespace vr {

class DSDataValue;
class DSRecordReader;
struct FLNamedValue;

// What a formula is evaluated for.
struct FormulaContext {
  DSRecordReader* reader = nullptr;  // formats evaluate nothing without one
  DSDataValue* currentFieldValue = nullptr;
  const std::vector<FLNamedValue>* grid = nullptr;  // for GridRowColumnValue
};

}  // namespace vr
