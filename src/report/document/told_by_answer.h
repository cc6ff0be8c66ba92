// For opening and saving a document on behalf of a caller who gets the error: nobody else is told of it.
#pragma once
#include "framework/document/document.h"

namespace vr {

class ToldByAnswer : public QMErrorSink {
 public:
  explicit ToldByAnswer(QMDoc& document) : document_(document) { document_.SetErrorSink(this); }
  ToldByAnswer(const ToldByAnswer&) = delete;
  ~ToldByAnswer() { document_.ClearErrorSink(this); }
  void OnErrorQuery(ErrorCode, bool& cancel) override { cancel = false; }
  void OnError(ErrorCode) override {}

 private:
  QMDoc& document_;
};

}  // namespace vr
