// Inside the library: the index by which a shape finds its annotations by their ids
// (dvfShape::annotationsById).
#pragma once

struct dvfBody;
struct dvfMarkup;

// Call dvfAnnotationIdEnter after an annotation joined its container, and dvfAnnotationIdForget
// before it leaves.
void dvfAnnotationIdEnter(dvfMarkup* annotation);
void dvfAnnotationIdForget(const dvfMarkup* annotation);

// Drops the index of the body's shape. Call it when the content of a body changed as a whole.
// `body` may be null.
void dvfAnnotationIdsDrop(const dvfBody* body);
