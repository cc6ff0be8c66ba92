// What clients are told of a report's file that cannot be read or written.
#pragma once
#include "automation/served/body.h"

namespace vr {

struct FileFailure {
  ErrorCode code;       // what befell the file, such as a full disk
  std::string message;  // "orders.rpt cannot be saved. Disk full."

  HRESULT Raise(const GUID& ofInterface) const;  // as the answer to a client
};
FileFailure failureToOpen(const std::string& path, ErrorCode);
FileFailure failureToSave(const std::string& path, ErrorCode);

Status afterSave(const std::string& path, ErrorCode);  // 0: it has succeeded

}  // namespace vr
