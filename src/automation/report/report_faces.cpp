// What clients get of a report's document.
#include "framework/objects/proxy.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

class DocumentFaces : public ReportFaces {
 public:
  void* findPart(const GUID&) override { return nullptr; }
};

}  // namespace

std::unique_ptr<ReportFaces> createReportFaces(RDReportDocument&) {
  return std::make_unique<DocumentFaces>();
}

}  // namespace vr
