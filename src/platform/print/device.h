// The page of a printer as a device.
#pragma once
#include "platform/draw/target.h"
#include "platform/print/printer.h"

namespace vr {

constexpr std::string_view kPdfPrinter = "PDF";
constexpr int16_t kPageDpi = 1440;  // as texts are measured: nothing is rounded twice
DeviceInfo pageOf(const std::string& printer, const DEVMODE&);

}  // namespace vr
