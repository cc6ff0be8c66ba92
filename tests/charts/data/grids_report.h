// A report in three groups, and what grids of values say of themselves. What fails here throws.
#pragma once
#include <doctest/doctest.h>

#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "support/test_report.h"

namespace vr {

struct GridsReport : TestReport {
  RDGroupAreaPair& country = addGroup(field("Customers.Country"));
  RDGroupAreaPair& customer = addGroup(field("Customers.Name"));
  RDGroupAreaPair& date = addGroup(field("Orders.Date"));
  RDFieldDefinition& amount = field("Orders.Amount");

  RDAreaPair* level(uint16_t n) const { return definition().GetAreaPairForLevel(n); }
  RDSummaryFieldDefinition& at(uint16_t level, const SummaryOperands& operands) const {
    RDSummaryFieldDefinition* made = nullptr;
    must(fields().GetGroupSummaryField(this->level(level), operands, made));
    return *made;
  }
  // A summary that belongs to no group, as charts of details have them.
  RDSummaryFieldDefinition& ownSummary(const SummaryOperands& operands) const {
    auto made = std::make_unique<RDSummaryFieldDefinition>(&fields(), SummaryLocation::AnalysisObject,
                                                           nullptr, operands);
    must(made->UpdateValueType());
    return static_cast<RDSummaryFieldDefinition&>(fields().AdoptUnlisted(std::move(made)));
  }

  // The grid as it comes back from records or from an archive.
  template <class T>
  std::unique_ptr<RDValueGridDefinitionBase> throughRecords(T& grid) const {
    std::string bytes;
    std::unique_ptr<RDValueGridDefinitionBase> read;
    must(write(bytes, [&](QMTSLVStream& to) { return grid.SaveTSLV(to); }));
    must(this->read(
        bytes, [&](QMTSLVStream& from) { return RDValueGridDefinitionBase::CreateFromStream(from, read); }));
    return read;
  }
  template <class T>
  std::unique_ptr<RDValueGridDefinitionBase> throughArchive(T& grid) const {
    QMMemFile file;
    QMArchive to(file, QMArchive::store, &document());
    must(grid.StoreToArchive(to));
    must(to.Close());
    QMMemFile copy(file.GetBytes());
    QMArchive from(copy, QMArchive::load, &document());
    auto read = std::make_unique<T>(definition());
    must(read->LoadFromArchive(from));
    return read;
  }
};

// "Sum of Amount, *Quantity by Country, Date": a star marks a value that is not summarized.
std::string textOf(const RDValueGridDefinitionBase&);

}  // namespace vr
