// Learns how far a long operation is. Workers call every notice; a listener overrides those that it shows.
#pragma once
#include <memory>

#include "framework/base/object.h"

namespace vr {

class DSReadProgressListener : public QMObject {
 public:
  virtual void OnBegin() {}
  virtual void OnEnd(ErrorCode) {}
  // The units of both counts are the worker's. `argument` is what the worker was given for its notices, and
  // `more` is always 0.
  virtual void OnProgress(uint64_t done, uint64_t total, int32_t argument = 0, int32_t more = 0) {}
  virtual void OnGeneratingPage(uint32_t page) {}
  virtual void OnFormattingPage(uint32_t page) {}
  virtual void OnPrintingPage(uint32_t page) {}
  virtual void OnPrintingCopy(uint32_t toGo) {}  // `toGo` includes the copy that begins.
  virtual void OnRecordTotal(uint32_t total) {}
  virtual void OnRecordCount(uint32_t read) {}
  virtual void OnRecordProgress(uint32_t read, uint32_t total) {}
  virtual void OnSpillTotals() {}
  virtual void OnLoadTotals() {}
  virtual void OnSaveTotals() {}
};
// The caller and the workers hold it together.
using ProgressListener = std::shared_ptr<DSReadProgressListener>;

}  // namespace vr
