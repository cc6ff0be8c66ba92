// The page of a printer as a device.
#pragma once
#include "platform/draw/target.h"
#include "platform/print/printer.h"

namespace vr {

constexpr std::string_view kPdfPrinter = "PDF";  // our own, which writes files; all others are the system's
constexpr int16_t kPageDpi = 1440;  // Texts are measured at 1440 too, so nothing is rounded twice.
DeviceInfo pageOf(const std::string& printer, const DEVMODE&);

}  // namespace vr
