// Each stop of the tour shows one thing that the library computes, and checks it.
#pragma once

/// Prints what was seen, and ends the tour when it is not as it should be.
void expect(bool right, const char* what);

void vectors();
