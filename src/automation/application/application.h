// The application, through which clients open and create reports. Each report holds one, so that the engine
// works for as long as somebody holds a part of the report.
#pragma once
#include "automation/database/log_ons.h"
#include "platform/com/class_factory.h"
#include "served/IApplication.h"

namespace vr {

class RDReportDocument;

class CMApplication : public Faces<CMApplication, LogOnMembers<ServedWrapper, Need::Object>, IApplication> {
 public:
  CMApplication();
  ~CMApplication() override;

  // The file may be opened as a temporary copy, which leaves it free for others. A file that is no report
  // answers error::invalidTlvRecord.
  Result<Kept<RDReportDocument>> OpenReport(const std::string& path, const Matching<int32_t>& method);
  Result<Kept<RDReportDocument>> NewReport();
  bool CanClose() const { return true; }  // for clients that ask; there is nothing to wait for
  // Both hold for the whole process; see ShowDatabaseErrors and DBSetMatchLogOnInfo.
  void SetMorePrintEngineErrorMessages(bool);
  void SetMatchLogOnInfo(bool);
  int16_t GetVersion() const { return 2128; }  // 0x850: version 8.5

  void AddReport(RDReportDocument&);  // The report holds the application from now on.

 private:
  ModuleLock inUse_;
};

// For a report that a host creates by itself. One that has an application keeps it.
void GiveApplication(RDReportDocument&);
// Empties the report. What it held before is gone.
Status StartNewReport(RDReportDocument&);

}  // namespace vr
