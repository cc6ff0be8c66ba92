#pragma once
#include "framework/base/error.h"

namespace vr {

// For work that goes on after a step has failed, and then answers the first failure with its chain.
class FirstFailure {
 public:
  void Note(ErrorCode result) {
    if (result && !first_) first_ = QMMakeCurrentError(result);
  }
  // Makes the first failure the current error again. Answers 0 when nothing has failed.
  ErrorCode Raise() const { return first_ ? QMSetCurrentError(first_) : ErrorCode{}; }

 private:
  QMErrorInfoPtr first_;
};

}  // namespace vr
