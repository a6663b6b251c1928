// Inside the library: the index by which a shape finds its annotations by their ids
// (dvfShape::annotationsById).
#pragma once

struct dvfBody;
struct dvfMarkup;

// Call dvfAnnotationIdEnter after an annotation was added to a shape, and dvfAnnotationIdForget
// before it is removed. They update the index of annotations by id.
void dvfAnnotationIdEnter(dvfMarkup* annotation);
void dvfAnnotationIdForget(const dvfMarkup* annotation);

// Drops the index of annotations by id of the shape that contains `body`. Call it when many
// annotations of a body were added or removed at once. The next search builds a new index. `body`
// may be null.
void dvfAnnotationIdsDrop(const dvfBody* body);
