// New rows, columns and summaries of a cross-tab, and where they go.
#pragma once
#include "engine/grids/cross_tab_description.h"

namespace vr {

bool isCubeMeasure(const RDFieldDefinition&);  // Of a cube, only that is no row or column.

// How formulas name a row or column: by its alias, or by its field if a program has added it without an
// alias.
std::string nameInFormulas(const VCrossTabGroupDescription&);

// A new row or column has the name of its field as alias, with a number behind it if that name is taken.
VCrossTabGroupDescription newCrossTabGroup(const VCrossTabDescription&, RDFieldDefinition&);
VCrossTabSummarizedField newCrossTabSummary(RDFieldDefinition&);  // its sum, or else its count

// Rows and columns know the summary that ranks them by its place, and follow it. Once it is removed, the
// first takes over.
void insertSummary(VCrossTabDescription&, size_t place, const VCrossTabSummarizedField&);
void moveSummary(VCrossTabDescription&, size_t from, size_t to);
void removeSummary(VCrossTabDescription&, size_t place);

// The generations of a cube's dimension stand together and in their order. Answers where the group may stand:
// the wanted place if that is so there.
size_t placeOfGeneration(const std::vector<VCrossTabGroupDescription>&, const VCrossTabGroupDescription&,
                         size_t wanted);

}  // namespace vr
