// Finds what an edit has to change: the copies and views inside an overlay.
//
// Every edit takes an overlay or a copy, of a whole model or of the part that it changes, in any
// version: addParameter(*model, parameter), addParameter(*model->getModified(), parameter),
// addParameter(*dependency, parameter).
#pragma once

#include "neutral/model/elements.h"
#include "neutral/schema/overlays.h"

// Whether models of this version have parameters and family tables of J03, as J03 and L01 do. Later
// models have K01 parameters, whose values have units, and L03 tables.
template <class Model>
inline constexpr bool ndHasJ03Parameters =
    std::is_same_v<typename Model::Interface, ND_Model_J03> ||
    std::is_same_v<typename Model::Interface, ND_Model_L01>;

// Returns the copy to change: that of an overlay, or `x` itself when it isn't one. Null when the
// overlay has no content, unless `makeMissing` allows the part to start empty.
template <class X>
auto modified(X& x, bool makeMissing = false) {
  if constexpr (requires { x.getModified(); }) {
    using Copy = decltype(x.getModified());
    return makeMissing || xisobject(x.getCurrent().get()) ? x.getModified() : Copy();
  } else {
    return xrchandle<X>(&x);
  }
}

// Returns the innermost view of parts that are nested in `x`. `member` returns the next part of a
// copy.
template <class X, class Member>
auto viewIn(X& x, Member member, bool makeMissing) {
  const auto copy = modified(x, makeMissing);
  using Part = std::remove_reference_t<decltype(member(*copy))>;
  if constexpr (requires(Part part) { part->getModified(); }) {
    using View = decltype(viewIn(*member(*copy), member, makeMissing));
    return copy.isNull() ? View() : viewIn(*member(*copy), member, makeMissing);
  } else {
    return copy.isNull() ? Part() : member(*copy);
  }
}

// Returns the view of the list of dependencies. `x` is a model or its set of dependencies.
template <class X>
auto dependenciesOf(X& x, bool makeMissing = false) {
  return viewIn(
      x, [](auto& copy) -> auto& {
        if constexpr (requires { copy.Dependencies_P; }) {
          return copy.Dependencies_P;
        } else {
          return copy.Dependencies;
        }
      },
      makeMissing);
}

// Returns the view of the list of parameters. `x` is a model, a dependency or a set of parameters.
template <class X>
auto parametersOf(X& x, bool makeMissing = false) {
  return viewIn(
      x, [](auto& copy) -> auto& {
        if constexpr (requires { copy.Parameters_K01; }) {
          return copy.Parameters_K01;
        } else {
          return copy.Parameters;
        }
      },
      makeMissing);
}

// Returns the copy of the top instance of a model or a family table. For an instance, returns its
// own copy.
template <class X>
auto topInstanceOf(X& x) {
  const auto copy = modified(x);
  if constexpr (requires { copy->FamTable; }) {
    using Instance = decltype(topInstanceOf(*copy->FamTable));
    return copy.isNull() ? Instance() : topInstanceOf(*copy->FamTable);
  } else if constexpr (requires { copy->TopParent; }) {
    using Instance = decltype(topInstanceOf(*copy->TopParent));
    return copy.isNull() ? Instance() : topInstanceOf(*copy->TopParent);
  } else {
    return copy;
  }
}

// The type of overlay that a view contains for its elements.
template <class View>
using ndOverlayIn = typename View::element_type::Overlay;
