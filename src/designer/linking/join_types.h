// The join types of links, as people see them.
#pragma once
#include <cstdint>

#include "database/drivers/sql_blocks_api.h"
#include "platform/base/enum_size.h"
#include "text_ids.h"

namespace vr {

struct LinkJoinType {
  SQLJoinType type;
  uint32_t name;         // a text
  uint16_t radioButton;  // in the dialog "Link Options"; 0 for one that is not offered there
};

inline constexpr LinkJoinType kLinkJoinTypes[] = {
    {SQLJoinType::Equal, textId::joinTypes, 1601},
    {SQLJoinType::LeftOuter, textId::joinTypes + 1, 1602},
    {SQLJoinType::RightOuter, textId::joinTypes + 2, 1603},
    {SQLJoinType::FullOuter, textId::joinTypes + 3, 0},
    {SQLJoinType::Greater, textId::joinTypes + 4, 1604},
    {SQLJoinType::Less, textId::joinTypes + 5, 1605},
    {SQLJoinType::GreaterOrEqual, textId::joinTypes + 6, 1606},
    {SQLJoinType::LessOrEqual, textId::joinTypes + 7, 1607},
    {SQLJoinType::NotEqual, textId::joinTypes + 8, 1608},
};
static_assert(size_t(SQLJoinType::Equal) + std::size(kLinkJoinTypes) ==
              enumSize<SQLJoinType, size_t(SQLJoinType::Equal)>());

}  // namespace vr
