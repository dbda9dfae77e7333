// The drive bus: what its nodes exchange with the images in the shared memory "ZFBUS4".
#pragma once

void findBusImages();
void exchangeBusImages();
