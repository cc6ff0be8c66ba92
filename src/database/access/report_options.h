// What each report chooses about the way its databases are read.
#pragma once
#include "model/enums.h"

namespace vr {

struct DBReportOptions {
  bool useIndexForSpeed = true;
  bool translateDosStrings = true, translateDosMemos = true;
  VRConvertDateTimeType convertDateTimeType = vrKeepDateTimeType;
  bool convertNullFieldToDefault = false;
  bool morePrintEngineErrorMessages = true;
  bool sqlDataCaseSensitive = false;
  bool asyncQuery = false, selectDistinct = false;
};

}  // namespace vr
