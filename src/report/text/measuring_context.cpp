/*
 * Keeps one information context of the report's printer while there are users, makes it on demand,
 * and makes it anew after a change of printer.
 */
#include "report/text/measuring_context.h"

#include "framework/print/printer.h"
#include "platform/draw/dc.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"

namespace vr {

RDPaigeManager::RDPaigeManager(RDReportDefinition* owner) : owner_(owner) {}
RDPaigeManager::~RDPaigeManager() = default;

void RDPaigeManager::AddRef() {
  ++users_;
}

void RDPaigeManager::Release() {
  // A Release without a user does nothing, so the count cannot wrap below 0.
  if (users_ && !--users_) dc_ = nullptr;
}

CDC* RDPaigeManager::GetDC() {
  if (Printer* printer = !dc_ && owner_ ? owner_->GetPrinter() : nullptr) dc_ = printer->MakeIC();
  return dc_.get();
}

void RDPaigeManager::ResetDC() {
  dc_ = nullptr;
  // Without users the next GetDC makes the context.
  if (users_) GetDC();
}

ErrorCode RDPaigeManager::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  return archive.ReadObjectReference(owner_);
}

}  // namespace vr
