// Texts are laid out with the metrics of the report's printer, so that the designer shows the lines that will
// print. All texts of a report share this one context.
#pragma once
#include <memory>

#include "framework/base/object.h"

namespace vr {

class CDC;
class RDReportDefinition;

class RDPaigeManager : public QMObject {
 public:
  explicit RDPaigeManager(RDReportDefinition* owner = nullptr);
  ~RDPaigeManager() override;

  void AddRef();
  void Release();  // the context goes with its last user; the manager stays
  CDC* GetDC();    // made when it is first asked for; null without a printer
  void ResetDC();  // Call it after the printer has changed.
  // Reads its form in older reports, which only name the owner.
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  RDReportDefinition* owner_;
  uint32_t users_ = 0;
  std::unique_ptr<CDC> dc_;
};

}  // namespace vr
