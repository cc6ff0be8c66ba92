#pragma once
#include "platform/base/block.h"

namespace vr {

class RDFieldDefinition;
class RDReportDefinition;

// The first picture among a blob field's first values; null if none is one.
Block GetSamplePicture(RDReportDefinition&, RDFieldDefinition& blob);

}  // namespace vr
