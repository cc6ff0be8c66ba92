// The handle that has a member: OwnerOf<&DReport::insertGroup> is DReport.
#pragma once

template <class>
struct MemberOwner;
template <class Owner, class Answer, class... Arguments>
struct MemberOwner<Answer (Owner::*)(Arguments...) const> {
  using Type = Owner;
};
template <auto member>
using OwnerOf = typename MemberOwner<decltype(member)>::Type;
