# A script reads a session, changes it and writes it back.
use strict;
use warnings;
use Test::More;
use Lintow;

my $session = 'samples/turbine-stage.cse';

subtest 'a session is read, changed and written back' => sub {
    my $text = Lintow::NEW();
    my @actions;
    $text->registerActionHandler(sub { push @actions, join '|', @_; 0 });
    is($text->loadZAQFile($session), undef, 'read');
    is($actions[0], 'load|filename=results.res', 'its actions reach the script');
    $text->registerActionHandler(sub { @actions = @_ });
    $text->loadZAQLine('> quit', 0);
    is_deeply(\@actions, ['quit', ''], 'also one without arguments');

    my ($units, $samples, $visible);
    is($text->getStringValue('/PLANE:Outflow/Z', \$units), undef);
    is($units, '0.45 [m]');
    $text->getIntegerValue('/VECTOR:Velocity/Number of Samples', \$samples);
    is($samples, 600);
    $text->getLogicalValue('/PLANE:Outflow/Visibility', \$visible);
    is($visible, 0);
    $text->getObjectsByType('BOUNDARY', \my @boundaries);
    is(scalar @boundaries, 4);

    $text->setStringValue('/PLANE:Outflow/Z', '0.5 [m]');
    $text->createObject('/PLANE:Inflow', 0);
    $text->createParam('/PLANE:Inflow/Z', '0 [m]');
    $text->deleteObj('/ISOSURFACE:Low Pressure');
    is($text->getFormattedZAQ('/', 40, \my @lines), undef);
    is((grep { length > 40 } @lines), 0, 'no line is too long');

    my $again = Lintow::NEW();
    is($again->loadZAQData(\@lines), undef, 'the new text reads back');
    $again->getStringValue('/PLANE:Outflow/Z', \$units);
    is($units, '0.5 [m]');
    is($again->havePath('/PLANE:Inflow/Z'), 1);
    is($again->havePath('/ISOSURFACE:Low Pressure'), 0);
    $again->getFormattedZAQ('/', 40, \my @same);
    is_deeply(\@same, \@lines);
};

subtest 'change handlers' => sub {
    my $text = Lintow::NEW();
    my @changes;
    $text->addChangeHandler(sub { push @changes, [@_] });
    $text->loadZAQData(['A: x', 'P = 1', 'END']);
    is_deeply(\@changes, [['/A:x', 1, undef, undef], ['/A:x/P', 0, '1', undef]]);

    $@ = 'mine';
    $text->addChangeHandler(sub { eval { die 'theirs' } });
    $text->createParam('/P', 1);
    is($@, 'mine', 'a handler leaves the error of the script alone');

    $text->clearChangeHandlers;
    $text->addChangeHandler(sub { die {reason => 'no'} });
    ok(!eval { $text->loadZAQData(['B: y', 'C: z', 'END', 'END']); 1 }, 'a handler that dies ends the call');
    is($@->{reason}, 'no');
    $text->clearChangeHandlers;
    is($text->getZAQState, 0, 'and leaves the text usable');
    is($text->loadZAQData(['B: y', 'P = 1', 'END']), undef);
    is($text->havePath('/B:y/P'), 1);

    $text->addChangeHandler(sub { undef $text });
    is($text->createParam('/Q', 1), undef, 'a handler may drop the last reference');
};

subtest 'what goes wrong is told' => sub {
    my $text = Lintow::NEW();
    $text->loadZAQData(['P = maybe', 'A: x', 'END', 'Q = 2']);
    my ($number, @list) = (7, 'old');
    is($text->getStringList('/none', \@list), 'getStringList: unable to find value');
    is_deeply(\@list, []);
    is($text->getIntegerValue('/none', \$number), 'getIntegerValue: unable to find value');
    is($number, -1);
    is($text->getLogicalValue('/P', \$number), "isLogicalValue: value is not a logical: maybe\n");

    my %deaths = (
        'self is not of type Lintow' => sub { Lintow::isValid({}, '/') },
        'Usage: Lintow::getStringValue(self, path, value)' => sub { $text->getStringValue('/P') },
        'array is not an array reference' => sub { $text->getStringList('/P', 1) },
        'Lintow::getStringValue: value is not a reference' => sub { $text->getStringValue('/P', 1) },
        'data is not an array reference' => sub { $text->loadZAQData({}) },
        'Modification of a read-only value' => sub { $text->getStringValue('/P', \'constant') },
    );
    for my $message (sort keys %deaths) {
        eval { $deaths{$message}->() };
        like($@, qr/^\Q$message\E.* at .*lintow\.t line/);
    }
};

subtest 'children and paths' => sub {
    my $text = Lintow::NEW();
    $text->loadZAQData(['P = 1', 'A: x', 'END', 'Q = 2']);
    is($text->getChildList('/', \my $children, \my $groups), undef);
    is_deeply($children->[1], {name => 'x', className => 'Object', type => 'A'});
    is_deeply($groups, [{className => 'Object', type => 'A', indices => [1], count => 1},
                        {className => 'Parameter', type => 'String', indices => [2, 0], count => 2}]);
    my $path = '/A//B:B/';
    Lintow::cleanPath($path);
    is($path, '/A/B');
};

done_testing;
