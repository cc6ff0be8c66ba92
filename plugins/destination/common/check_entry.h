#pragma once
#include "platform/window/data_exchange.h"
#include "plugins/export/common/failure.h"

namespace vr {

// What the check throws of an entry is told at its control, and the dialog stays open.
template <class Check>
void checkEntry(CDataExchange& x, const Check& check) {
  if (!x.save) return;
  try {
    check();
  } catch (const ExportFailure& failure) {
    x.Fail(failure.what());
  }
}

}  // namespace vr
