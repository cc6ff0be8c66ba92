// What clients learn while a report is formatted: where the section stands that is being formatted.
#pragma once
#include "report/sources/record_reader.h"
#include "served/IFormattingInfo.h"

namespace vr {

// This information belongs to the event for which it was made. During the rest of the run all answers are
// false.
class CMFormattingInfo : public Faces<CMFormattingInfo, ServedWrapper, IFormattingInfo> {
 public:
  using Faces::Faces;
  Result<bool> IsRepeatedGroupHeader() const;
  Result<bool> IsStartOfGroup() const;
  Result<bool> IsEndOfGroup() const;

 private:
  Result<bool> ask(bool (*question)(const DSRecordReader&)) const;
};

}  // namespace vr
