// The titles of a chart that nobody has typed follow from what it shows: "Sum of Amount / Country".
#pragma once

namespace vr {

class RDValueGridDefinitionBase;
struct ChartStyleSettings;

// Makes anew those that are default ones. Does nothing while the grid is not complete.
void updateDefaultTitles(ChartStyleSettings&, const RDValueGridDefinitionBase&);

}  // namespace vr
