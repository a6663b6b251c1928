// Finds what an edit has to change inside an overlay. An overlay shows an object that belongs to
// somebody else and holds the edited copy of it; its collections are editable views
// (neutral/runtime/overlay.h).
//
// Every edit takes an overlay or a copy, of a whole model or of the part that it changes, in any
// version: addParameter(*model, parameter), addParameter(*model->getModified(), parameter),
// addParameter(*dependency, parameter).
#pragma once

#include "neutral/model/elements.h"
#include "neutral/schema/overlays.h"

// True for models of the versions J03 and L01, whose parameters and family tables have the J03
// form. The parameters of later models have the K01 form, whose values have units, and their tables
// the L03 form.
template <class Model>
inline constexpr bool ndHasJ03Parameters =
    std::is_same_v<typename Model::Interface, ND_Model_J03> ||
    std::is_same_v<typename Model::Interface, ND_Model_L01>;

// Returns the object that an edit may change. If `x` is an overlay (an object that shows another
// one), that is the overlay's own copy of the other object, else `x` itself. Returns null when the
// overlay shows nothing, unless `makeMissing` allows the object to be created empty.
template <class X>
auto modified(X& x, bool makeMissing = false) {
  if constexpr (requires { x.getModified(); }) {
    using Copy = decltype(x.getModified());
    return makeMissing || xisobject(x.getCurrent().get()) ? x.getModified() : Copy();
  } else {
    return xrchandle<X>(&x);
  }
}

// Returns an editable collection that is a part of `x`, or a part of its parts. `member` is a
// function that gets an object and returns the next part on the way to the collection, as from a
// model to its set of dependencies and to the list in that set.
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

// Returns the editable list of a model's dependencies, which are its references to other models,
// such as components. `x` is the model or its set of dependencies.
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

// Returns the editable list of parameters. `x` is a model, a dependency or a set of parameters.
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

// Returns the editable copy of the top instance in a family table, the tree of a model's variants.
// `x` is the model or its table. If `x` is an instance itself, returns its own copy.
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

// The type of the overlays (editable stand-ins) that an editable collection has in place of its
// elements.
template <class View>
using ndOverlayIn = typename View::element_type::Overlay;
