// Annotations whose texts stand below each other.
#pragma once

struct dtarnFile;
struct dvfMarkup;

// Brings the texts of `lower` up until only the texts of `upper` and of its child annotations fit in
// between. They stay where they are when they are that near. Both markups lie on planes and belong to the
// current model's node; nothing happens for others.
void dtarnMarkupTextStackBelow(const dtarnFile* job, const dvfMarkup* upper, dvfMarkup* lower);
