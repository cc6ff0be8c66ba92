// The join types of links, as people see them.
#pragma once
#include <cstdint>

#include "database/drivers/sql_blocks_api.h"
#include "dialogs/link-tables.h"
#include "platform/base/enum_size.h"
#include "text_ids.h"

namespace vr {

struct LinkJoinType {
  SQLJoinType type;
  uint32_t name;         // a text
  uint16_t radioButton;  // in the dialog "Link Options"; 0 for one that is not offered there
};

inline constexpr LinkJoinType kLinkJoinTypes[] = {
    {SQLJoinType::Equal, textId::joinTypes, linkOptionsDialog::kEqual},
    {SQLJoinType::LeftOuter, textId::joinTypes + 1, linkOptionsDialog::kLeftOuter},
    {SQLJoinType::RightOuter, textId::joinTypes + 2, linkOptionsDialog::kRightOuter},
    {SQLJoinType::FullOuter, textId::joinTypes + 3, 0},
    {SQLJoinType::Greater, textId::joinTypes + 4, linkOptionsDialog::kGreater},
    {SQLJoinType::Less, textId::joinTypes + 5, linkOptionsDialog::kLess},
    {SQLJoinType::GreaterOrEqual, textId::joinTypes + 6, linkOptionsDialog::kGreaterOrEqual},
    {SQLJoinType::LessOrEqual, textId::joinTypes + 7, linkOptionsDialog::kLessOrEqual},
    {SQLJoinType::NotEqual, textId::joinTypes + 8, linkOptionsDialog::kNotEqual},
};
static_assert(size_t(SQLJoinType::Equal) + std::size(kLinkJoinTypes) ==
              enumSize<SQLJoinType, size_t(SQLJoinType::Equal)>());

}  // namespace vr
