#pragma once

namespace pellumo::view {

// From now on the form data that the forms plug-in sends and takes in have the comments, too. Once
// its tables are there.
void exchangeCommentsWithData();

}
