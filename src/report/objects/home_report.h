// The report that something on the clipboard comes from. It has a name, and while it is open a number too, by
// which it is known after it was saved under another name.
//
//   name            text
//   number          64 bits, 0 without a report
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

class COleDataSource;
class DataObject;
class QMArchive;
class RDReportDefinition;
class RDReportDocument;

struct HomeReport {
  explicit HomeReport(const RDReportDocument* = nullptr);
  bool IsSameAs(const HomeReport& other) const;
  ErrorCode Transfer(QMArchive&);

  std::string name;  // empty until the report is saved
  uint64_t number = 0;
};

ErrorCode offerHomeReport(COleDataSource&, const RDReportDefinition*);
// Whether data come from this report, or from another one. Data that do not tell are neither.
bool comeFrom(const DataObject&, const RDReportDefinition&);
bool comeFromOther(const DataObject&, const RDReportDefinition&);

}  // namespace vr
