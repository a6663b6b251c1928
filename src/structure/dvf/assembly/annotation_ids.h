// Inside the library: how a shape finds its annotations by their ids (dvfShape::annotationsById).
#pragma once

struct dvfBody;
struct dvfMarkup;

// After the annotation joined its container, and before it leaves.
void dvfAnnotationIdEnter(dvfMarkup* annotation);
void dvfAnnotationIdForget(const dvfMarkup* annotation);

// When a body's content changed as a whole. `body` may be null.
void dvfAnnotationIdsDrop(const dvfBody* body);
