// A design host, which hears of all changes of a report.
#pragma once
#include <doctest/doctest.h>

#include "model/IReportChangeSink.h"
#include "platform/com/connection.h"
#include "report/document/report_document.h"

namespace vr {

struct Host : Parts<CCmdTarget, IReportChangeSink> {
  // May be empty or exchanged at any time; without it changes are ignored.
  std::function<void(int32_t, IUnknown*)> hear;
  // Connects to the document as any outside listener would. The cookie is not kept and nothing
  // here disconnects, which is why tests release a report "before its host".
  explicit Host(RDReportDocument& document) {
    Keep();
    ComPtr<IConnectionPointContainer> points;
    ComPtr<IConnectionPoint> point;
    uint32_t cookie = 0;
    REQUIRE(document.ExternalQueryInterface(IConnectionPointContainer::iid, (void**)points.out()) == S_OK);
    REQUIRE(points->FindConnectionPoint(IReportChangeSink::iid, point.out()) == S_OK);
    REQUIRE(point->Advise(this, &cookie) == S_OK);
  }
  HRESULT ReportChanged(int32_t code, IUnknown* notice) override {
    if (hear) hear(code, notice);
    return S_OK;
  }
};

}  // namespace vr
