// The "Choose Field" dialog: a tree of fields whose values can be browsed.
#pragma once
#include "designer/fields/field_tree_filler.h"
#include "report/fields/field_reference.h"

namespace vr {

struct FieldQuestion {
  FieldListing listing = FieldListing::All;
  FieldListingOptions options;
  VFieldTreeFiller::Filter offers;  // without one, all that are listed
};

// The chosen field, which counts as used; an empty reference when the user has cancelled.
FieldReference ChooseField(CWnd* parent, RDFieldManager&, const FieldQuestion&);

}  // namespace vr
