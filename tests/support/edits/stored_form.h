// A report as undo must give it back, byte for byte.
#pragma once
#include <string>
#include <vector>

namespace vr {

class RDFieldDefinition;
class RDReportDefinition;
class RDReportDocument;
class RDReportObject;

std::vector<RDReportObject*> objectsOf(const RDReportDefinition&);          // those of all sections
std::vector<RDReportObject*> objectsAndCellsOf(const RDReportDefinition&);  // and those that stand in grids

// Named formulas have a place of their own in the list; those of formats and the like come and go with their
// uses.
bool keepsPlace(const RDFieldDefinition&);

// The stored report and its print date, without unused fields. Fields that come and go with their uses stand
// in the order in which the areas and their objects use them, those of cubes in that of their names.
// Subreports are reports of their own.
std::string storedForm(RDReportDocument&);

// The text editor joins runs of the same look, and rounds sizes. What has been there once stays the same.
void passTextsThroughEditor(const RDReportDefinition&);

}  // namespace vr
