#pragma once

namespace yol {

// Variables, their generators and the calculators, connected with the libraries that ask for them.
void registerVariables();

} // namespace yol
